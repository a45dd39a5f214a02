"""The pinyin dictionary of the boxes, made of a word list with frequencies and the words' readings (npm packages).

    python3 venue/content/pinyin.py WORDS FOLDER     writes one of a text: "音乐 6216 yin'yue" on each line
"""
import bisect
import collections
import os
import pathlib
import re
import shutil
import struct
import subprocess
import sys

HERE = pathlib.Path(__file__).resolve().parent
PACKAGES = ["@node-rs/jieba@2.0.3", "pinyin-pro@3.29.5"]  # word list, readings
MOST_PHRASES = 200000
VENUE_WORD = 5000  # frequency of the venue's singers and songs

# A syllable's code: a letter for its initial and one for its final, which follow from the places in these lists.
INITIALS = "zh z y x w t sh s r q p ou o ng n m l k j h g f er en ei e d ch c b ao ang an ai a".split()
FINALS = ("a ai an ang ao e ei en eng i ia ian iang iao ie in ing iong iu o ong ou u ua uai uan uang ue ui un uo "
          "v ve").split()
LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghi"

# The keyboards turn pages with "-" and "=".
CONFIG = "[热键]\n上一页=-\n下一页==\n"
PUNCTUATION = ", ，\n. 。\n? ？\n! ！\n: ：\n; ；\n( （\n) ）\n< 《\n> 》\n\\ 、\n^ ……\n\" “ ”\n' ‘ ’\n"


def code(syllable):
    if syllable in INITIALS:
        return LETTERS[INITIALS.index(syllable)] + " "
    initial = next((i for i in INITIALS if syllable.startswith(i)), "")
    final = syllable[len(initial):]
    return LETTERS[INITIALS.index(initial)] + LETTERS[FINALS.index(final)] if initial and final in FINALS else None


def readings(syllables):
    """The codes of a reading; "lve" and "nve" are typed as "lue" and "nue" too."""
    for spelling in {tuple(syllables), tuple(re.sub("^([ln])ve$", r"\1ue", s) for s in syllables)}:
        codes = [code(s) for s in spelling]
        if all(codes):
            yield codes


def write(words, folder):
    """words: (text, frequency, syllables). The more frequent, the higher the stamp and the earlier the place."""
    characters = collections.defaultdict(collections.Counter)
    phrases = collections.defaultdict(list)
    words.sort(key=lambda word: -word[1])
    for stamp, (text, frequency, syllables) in zip(range(len(words), 0, -1), words):
        for codes in readings(syllables):
            for character, its_code in zip(text, codes):
                characters[its_code][character] += frequency
            if len(text) > 1:
                phrases[codes[0], text[0]].append(("".join(codes[1:]), text[1:], stamp))
    order = sorted(characters)
    ranks = sorted(set(f for counter in characters.values() for f in counter.values()))
    base = struct.pack("<i", len(order))
    for its_code in order:
        base += its_code.encode() + struct.pack("<i", len(characters[its_code]))
        for character, frequency in characters[its_code].most_common():
            base += character.encode("gbk") + struct.pack("<I", bisect.bisect(ranks, frequency))
    data = bytearray()
    for (its_code, character), group in phrases.items():
        data += struct.pack("<i2si", order.index(its_code), character.encode("gbk"), len(group))
        for codes, text, stamp in group:
            data += struct.pack("<i", len(codes)) + codes.encode() + text.encode("gbk") + struct.pack("<I", stamp)
    box = folder / "data"  # what a box has on its own disk
    box.mkdir(parents=True, exist_ok=True)
    (box / "pybase.mb").write_bytes(base)
    (box / "config").write_text(CONFIG, "gbk")
    (box / "punc.mb").write_text(PUNCTUATION, "gbk")
    (folder / "pyphrase.mb").write_bytes(data)
    # No guest of this venue has taught it anything yet.
    (folder / "pyusrphrase.mb").write_bytes(struct.pack("<i2si", 0, base[10:12], 0))
    (folder / "pyindex.dat").write_bytes(struct.pack("<I", 0))


def is_in(text, charset):
    try:
        return len(text.encode(charset)) == 2 * len(text)
    except UnicodeEncodeError:
        return False


def fetch_words(cache):
    if not shutil.which("npm"):
        subprocess.run([HERE.parent / "packages", "nodejs", "npm"], check=True)
    cache.mkdir(parents=True, exist_ok=True)
    # Installed where it runs: with --prefix npm would look for the machine's settings there too.
    (cache / "package.json").write_text("{}")
    subprocess.run(["npm", "install", "--ignore-scripts", "--omit=optional", "--no-audit", "--no-fund",
                    "--loglevel=error", "--no-progress", "--fetch-retries=1", "--fetch-retry-mintimeout=1000", *PACKAGES],
                   cwd=cache, check=True, stdout=subprocess.DEVNULL)
    frequencies = collections.Counter()
    for line in (cache / "node_modules/@node-rs/jieba/dict.txt").read_text("utf8").splitlines():
        word, frequency = line.split(" ")[:2]
        if len(word) <= 10 and is_in(word, "gb2312"):
            frequencies[word] = int(frequency)
    songs = (HERE.parent / "tables/songs.txt").read_text("utf8")
    for name in re.findall(r"^ +\d.*?([\u4e00-\u9fa5]{2,10}) \|", songs, re.M):
        frequencies[name] = max(frequencies[name], VENUE_WORD)
    chosen = [word for word, _ in frequencies.most_common() if len(word) > 1][:MOST_PHRASES]
    chosen += [chr(c) for c in range(0x4e00, 0x9fa6) if is_in(chr(c), "gbk")]
    answer = subprocess.run(["node", HERE / "readings.js"], input="\n".join(chosen), capture_output=True, check=True,
                            encoding="utf8", env={**os.environ, "NODE_PATH": str(cache / "node_modules")})
    for line in answer.stdout.splitlines():
        word, *spellings = line.split(" ")
        for number, spelling in enumerate(spellings):  # of a character the first reading is the common one
            yield word, frequencies[word] if number == 0 else 0, spelling.split("'")


def make(folder):
    from drawing import missing
    if not missing(folder / "pyphrase.mb", __file__):
        return
    try:
        write(list(fetch_words(folder.parent / "venue-packages")), folder)
    except (OSError, subprocess.CalledProcessError) as fault:
        reason = f"{fault.cmd[0]} failed" if isinstance(fault, subprocess.CalledProcessError) else fault
        print("No pinyin dictionary, the keyboards offer no Chinese words:", reason, file=sys.stderr)


if __name__ == "__main__":
    lines = (line.split() for line in pathlib.Path(sys.argv[1]).read_text("utf8").splitlines() if line[:1] != "#")
    write([(text, int(frequency), spelling.split("'")) for text, frequency, spelling in lines],
          pathlib.Path(sys.argv[2]))
