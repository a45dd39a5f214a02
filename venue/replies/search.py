"""What typed words may mean, and the songs that they lead to by their name, their singers or their lyrics."""
import re

from replies import reply
from tables import script_of


@reply("GetHintFromJava")
def hints(venue, asked):
    text = asked.get("searchword", "")
    names = [row["name"] for table in ("songs", "actors") for row in venue.tables.lists[table]]
    found = sorted({name for name in names if text.lower() in name.lower()}, key=lambda name: (name.lower().index(text.lower()), name))
    return [{"text": name} for name in found[:30]] if text else 0


@reply("GetScoreSong")
def scored(venue, asked):
    return [song for song in venue.tables.select(venue.tables.requests["getscoresong"], asked) if song["scored"] == "1"]


@reply("SearchRecordForJava")
def search(venue, asked):
    word = asked.get("searchword", "").strip()
    sent = re.search(rb"SearchWord:(.*)", asked["@bytes"])[1].strip()  # a suggestion comes in its name's own code page
    lines = {line["song"]: line["line"] for line in venue.tables.lists["lyrics"]}
    found = []
    for song in venue.tables.lists["songs"] if word else ():
        line = lines.get(song["id"], "")
        in_name = word.lower() in song["name"].lower() or sent.decode(script_of(song), "replace") in song["name"]
        in_singers = word.lower() in (song["singer"] + " " + song["singer2"]).lower()
        if in_name or in_singers or word in line:
            found.append({**song, "in_name": sent if in_name else "", "in_singers": word if in_singers else "",
                          "lyric": line.replace(word, f"<{word}>") if word in line else ""})
    return found
