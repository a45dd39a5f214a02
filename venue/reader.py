"""Where on a picture does a text stand?    reader.py PICTURE TEXT...

The text is known and so is the demo's face. So one of its characters is drawn in each size and tried at the picture's
edges, first by a few pixels and then as a whole; the others must follow where the pen has gone on to.
"""
import collections
import functools
import os
import pathlib
import string
import sys

os.environ["OPENBLAS_NUM_THREADS"] = "1"  # its threads would spin
import numpy  # noqa: E402
from PIL import Image, ImageDraw, ImageFont  # noqa: E402

sys.path.append(str(pathlib.Path(__file__).resolve().parent / "content"))
from drawing import FONT  # noqa: E402

SIZES = [24, 20, 18, 16, 22, 30, *range(10, 65), *range(66, 101, 2), *range(104, 161, 4)]  # the last one found comes first
SIZES = list(dict.fromkeys(SIZES))
MARGIN = 200  # around the picture, so that no look leaves it
EDGE = 14  # the least step in brightness that is taken for a stroke's edge
CONTRAST = 28  # the least between ink and ground
ALIKE = 0.8  # correlation
FLAW = 0.3  # the largest spot that may differ, as a share of the contrast
SHARP = 0.07  # what the whole may differ in a character that was neither scaled nor packed
PROBES = 24
MARKS = ".,:;!'"  # too small to be told from the neighbours that touch them
FURTHER_RIGHT = "..."
RIVALS = (string.digits, string.ascii_uppercase, string.ascii_lowercase, "已己巳", "未末", "日曰", "土士", "人入", "天夭", "千干于")

# A character on the picture: its pen on the base line, and where its ink is seen best.
Hit = collections.namedtuple("Hit", "x y size plane sign character")


@functools.cache
def font(size):
    return ImageFont.truetype(FONT, size, layout_engine=ImageFont.Layout.BASIC)


def shifted(image, dy, dx):
    """Sheets have bare borders, so what leaves at one end may come in at the other."""
    flat, by = image.reshape(-1), -(dy * image.shape[1] + dx)
    return numpy.concatenate((flat[by:], flat[:by])).reshape(image.shape)


def grown(mask, steps):
    for _ in range(steps):
        mask = mask | shifted(mask, 1, 0) | shifted(mask, -1, 0)
        mask = mask | shifted(mask, 0, 1) | shifted(mask, 0, -1)
    return mask


def soft(image):
    image = (2 * image + shifted(image, 1, 0) + shifted(image, -1, 0)) / 4
    return (2 * image + shifted(image, 0, 1) + shifted(image, 0, -1)) / 4


class Glyph:
    """A character in one size, on a sheet whose corner is (left, top) from the pen."""

    def __init__(self, character, size):
        self.size = size
        self.advance = round(font(size).getlength(character))
        self.left, self.top = -6, -size - 4
        sheet = Image.new("L", (self.advance + 12, size + size // 3 + 10))
        ImageDraw.Draw(sheet).text((-self.left, -self.top), character, font=font(size), fill=255, anchor="ls")
        self.ink = numpy.asarray(sheet, numpy.float32) / 255
        columns = numpy.flatnonzero(self.ink.max(axis=0) > 0.25 * self.ink.max())
        self.begin, self.end = int(columns[0]) + self.left, int(columns[-1]) + 1 + self.left  # of the ink, from the pen
        self.weight = float(self.ink.sum())

    @functools.cached_property
    def probes(self):
        """Pairs of an inked pixel and a bare one two pixels away, as (y, x, dy, dx) from the pen; the first lies upright."""
        pairs, blurred = [], soft(self.ink)
        for dy, dx in ((-2, 0), (0, -2), (2, 0), (0, 2)):
            step = self.ink - shifted(blurred, -dy, -dx)
            ys, xs = numpy.nonzero((step >= 0.75 * step.max()) & self.cell & shifted(self.cell, -dy, -dx))
            if not len(ys):
                ys, xs = numpy.nonzero(step == step.max())
            some = (len(ys) // 2 + numpy.arange(PROBES // 4) * 0.382 * len(ys)).astype(int) % len(ys)
            pairs.append([(int(ys[n]) + self.top, int(xs[n]) + self.left, dy, dx) for n in some])
        return list(dict.fromkeys(pair for four in zip(*pairs) for pair in four))

    @functools.cached_property
    def cell(self):
        """What belongs to this character and not to its neighbours."""
        cell = numpy.zeros(self.ink.shape, bool)
        rows = numpy.flatnonzero(self.ink.any(axis=1))
        top = min(rows[0] - 2, -self.top - round(self.size * 0.8))
        room = self.end - self.begin < self.size // 4  # a neighbour may touch it, but a lone bar needs some ground
        cell[max(top, 0):max(rows[-1] + 3, -self.top + 2), self.begin - self.left - room:self.end - self.left + room] = True
        return cell

    @functools.cached_property
    def model(self):
        """The pixels near the ink, the others of the cell, and how the former may look: moved by a part of a pixel,
        softer or bolder, on a ground that changes evenly."""
        near = grown(self.ink > 0.3 * self.ink.max(), 2) & self.cell
        ys, xs = numpy.nonzero(near)
        ink = self.ink
        up, down, left, right = (shifted(ink, *way) for way in ((1, 0), (-1, 0), (0, 1), (0, -1)))
        shapes = [ink, up - down, left - right, up + down - 2 * ink, left + right - 2 * ink]
        basis = numpy.stack([numpy.ones(len(ys)), ys - ys.mean(), xs - xs.mean(), *(shape[near] for shape in shapes)], 1)
        plain = (ink + soft(ink))[near] / 2
        plain -= plain.mean()
        far = self.cell & ~grown(near, 1) & self.ink.any(axis=0)
        return (near, far, numpy.linalg.qr(basis)[0].astype(numpy.float32),
                plain / numpy.linalg.norm(plain), float(numpy.linalg.norm(plain)))


glyph = functools.cache(Glyph)


def ink_begin(hit):
    return hit.x + glyph(hit.character, hit.size).begin


def ink_end(hit):
    return hit.x + glyph(hit.character, hit.size).end


class Picture:
    def __init__(self, data, size, area):
        left, top, right, bottom = area
        colours = numpy.frombuffer(data, numpy.uint8).reshape(size[1], size[0], 4)[top:bottom, left:right, :3]
        self.corner = left - MARGIN, top - MARGIN
        self.planes = numpy.pad(colours.transpose(2, 0, 1), ((0, 0), (MARGIN, MARGIN), (MARGIN, MARGIN)), "edge")
        self.flat = self.planes.reshape(-1)
        _, self.height, self.width = self.planes.shape
        self.edges = self.find_edges()

    def find_edges(self):
        """{sign: places in `flat`} of the pixels that are lighter (1) or darker (-1) than the one two above, each in the
        colour that shows it best, row by row."""
        inner = self.planes[:, MARGIN - 2:-MARGIN, MARGIN:-MARGIN]
        steps = numpy.maximum(inner[:, 2:], inner[:, :-2]) - numpy.minimum(inner[:, 2:], inner[:, :-2])
        ys, xs = numpy.divmod(numpy.flatnonzero(steps.max(axis=0) >= EDGE), inner.shape[2])
        places = (steps[:, ys, xs].argmax(axis=0) * self.height + ys + MARGIN) * self.width + xs + MARGIN
        lighter = self.flat[places] > self.flat[places - 2 * self.width]
        return {1: places[lighter], -1: places[~lighter]}

    def anywhere(self, character, size, area=None):
        """Where the character stands in this size, with its pen in the area."""
        (y, x, _, _), *others = glyph(character, size).probes
        for sign, edges in self.edges.items():
            pens = edges - (y * self.width + x)
            if area:
                ys, xs = numpy.divmod(pens % (self.height * self.width), self.width)
                pens = pens[(xs >= area[0]) & (ys >= area[1]) & (xs <= area[2]) & (ys <= area[3])]
            missed = numpy.zeros(len(pens), numpy.uint8)
            for number, (y2, x2, dy, dx) in enumerate(others):
                if not len(pens):
                    break
                inked = pens + (y2 * self.width + x2)
                step = self.flat.take(inked).astype(numpy.int16) - self.flat.take(inked + (dy * self.width + dx))
                missed += sign * step < EDGE // 2
                left = missed <= (number + 3) // 8
                pens, missed = pens[left], missed[left]
            yield from self.among(pens, character, size, sign, around=True)

    def among(self, pens, character, size, sign, around=False):
        """The hits among some pens, the best first."""
        if not len(pens):
            return
        shape = glyph(character, size)
        near, _, _, plain, _ = shape.model
        ys, xs = numpy.nonzero(near)
        offsets = (ys + shape.top) * self.width + xs + shape.left
        seen = self.flat.take(pens[:, None] + offsets, mode="clip").astype(numpy.float32)
        seen -= seen.mean(axis=1, keepdims=True)
        alike = sign * (seen @ plain) / (numpy.sqrt(numpy.einsum("ij,ij->i", seen, seen)) + 1)
        tried = []
        for n in sorted(numpy.flatnonzero(alike >= ALIKE - 0.2 * (around or character in MARKS)), key=lambda n: -alike[n]):
            plane, y, x = map(int, numpy.unravel_index(pens[n], self.planes.shape))
            if any(abs(x - other[0]) <= 2 and abs(y - other[1]) <= 2 for other in tried):
                continue
            tried.append((x, y))
            hit = Hit(x, y, size, plane, sign, character)
            if around:
                yield from self.beside(hit, character, range(x - 1, x + 2))
            elif self.is_there(hit):
                yield hit

    def beside(self, other, character, xs):
        """The character's hits on another one's line, in its size and colour."""
        rows = other.plane * self.height + numpy.arange(other.y - 1, other.y + 2)
        xs = numpy.array([x for x in xs if MARGIN // 2 < x < self.width - MARGIN], int)
        return self.among((rows[:, None] * self.width + xs).reshape(-1), character, other.size, other.sign)

    def sheet(self, hit):
        shape = glyph(hit.character, hit.size)
        top, left = hit.y + shape.top, hit.x + shape.left
        return self.planes[hit.plane, top:top + shape.ink.shape[0], left:left + shape.ink.shape[1]] * numpy.float32(hit.sign)

    def flaw(self, hit):
        """How much the picture differs from the character: the worst spot, and all in all."""
        shape = glyph(hit.character, hit.size)
        near, far, basis, plain, norm = shape.model
        sheet = self.sheet(hit)
        if sheet.shape != near.shape:
            return 1, 1
        seen = sheet[near]
        contrast = float(seen @ plain) / norm
        if contrast < CONTRAST:
            return 1, 1
        rest = numpy.zeros_like(sheet)
        rest[near] = seen - basis @ (seen @ basis)
        spread = float(numpy.sqrt((rest[near] ** 2).mean())) / contrast
        # Further strokes make it another character. Outlined text stands on anything, so only a calm ground tells.
        above = sheet - numpy.median(sheet[near & (shape.ink < 0.1)])
        if far.any() and (abs(above[far]) < 0.2 * contrast).mean() > 0.25:
            rest[far] = numpy.maximum(above[far], 0) * 0.7
        return float(abs(soft(rest)).max()) / contrast, spread

    def is_there(self, hit):
        worst, spread = self.flaw(hit)
        if worst > FLAW:
            return False
        rivals = next((group for group in RIVALS if hit.character in group), "") if spread > 0.03 else ""
        own = glyph(hit.character, hit.size)
        for rival in rivals.replace(hit.character, ""):
            if abs(glyph(rival, hit.size).advance - own.advance) <= 1:
                other = self.flaw(hit._replace(character=rival))
                if other[0] < worst and other[1] < spread:
                    return False
        return True

    # Texts

    def next_to(self, hit, character, way):
        """The character right after (1) or before (-1) a hit: touching it, where the face puts it, or a little further."""
        own, other = glyph(hit.character, hit.size), glyph(character, hit.size)
        touching, regular = (own.end - other.begin, own.advance) if way > 0 else (own.begin - other.end, -other.advance)
        spacing = hit.size // 8 if character.isascii() and hit.character.isascii() else hit.size // 2
        xs = range(hit.x + touching - 2 * way, hit.x + regular + (spacing + 3) * way, way)
        for found in sorted(self.beside(hit, character, xs), key=lambda found: (self.flaw(found)[1] > SHARP, found.x * way)):
            left, right = (hit, found)[::way]
            if self.is_bare(hit, ink_end(left), ink_begin(right)):
                return found
        return None

    def is_bare(self, hit, begin, end):
        """Whether nothing is written between two columns on a hit's line."""
        strip = self.planes[hit.plane, hit.y - hit.size * 3 // 4:hit.y + 1, begin + 1:end - 1] * numpy.float32(hit.sign)
        near, _, _, plain, norm = glyph(hit.character, hit.size).model
        seen = self.sheet(hit)[near]
        return not (strip > seen.max() - 0.3 * float(seen @ plain) / norm).any()

    def run(self, hit, characters, way):
        """As many of the characters as go on from a hit, with the hit."""
        hits = [hit]
        for character in characters:
            found = self.next_to(hits[-1], character, way)
            if not found:
                break
            hits.append(found)
        return hits

    def word(self, word, sizes, area=None, before=0, blur=0):
        """The hits of a word without blanks, for each place where it stands; a long one may go on in the next line."""
        anchor = max(range(min(len(word), 4 if not before else 1)), key=lambda n: glyph(word[n], 24).weight)
        for size in sizes:
            wider = area and (area[0], area[1], area[2] + anchor * size * 2, area[3])
            for hit in self.anywhere(word[anchor], size, wider):
                hits = self.run(hit, word[:anchor][::-1], -1)[::-1]
                if len(hits) <= anchor or (area and not area[0] <= hits[0].x <= area[2]):
                    continue
                hits += self.run(hit, word[anchor + 1:], 1)[1:]
                if len(hits) < len(word) and before + len(hits) >= 4:
                    hits += next(self.word(word[len(hits):], [size], self.next_line(hits[-1]), before + len(hits)), [])
                if len(hits) == len(word) and self.is_word(hits, blur):
                    yield hits

    def is_word(self, hits, blur=0):
        """Blurred characters count only in numbers and all alike: one alone may be a part of another, or of a picture.
        `blur` is that of the words before this one."""
        spreads = sorted(self.flaw(hit)[1] for hit in hits if hit.character not in MARKS or len(hits) == 1) or [0]
        strokes = sum(glyph(hit.character, 24).weight for hit in hits) / glyph("口", 24).weight
        if strokes < 2 and hits[0].size < 12:
            return False
        allowed = SHARP if strokes < 2 and hits[0].size < 64 else max(SHARP, 2 * spreads[(len(spreads) - 1) // 2])
        if blur > SHARP and len(hits) > 1:
            allowed = max(allowed, 2 * blur)
        return spreads[-1] <= allowed and not self.number_goes_on(hits[0], -1) and not self.number_goes_on(hits[-1], 1)

    def next_line(self, hit):
        return 0, hit.y + hit.size - 2, hit.x - 2 * hit.size, hit.y + hit.size * 2

    def number_goes_on(self, hit, way):
        """A 1 is not read in a 12."""
        if hit.character not in string.digits:
            return False
        begin = ink_end(hit) if way > 0 else ink_begin(hit) - hit.size // 2
        return not self.is_bare(hit, begin, begin + hit.size // 2) and any(
            self.next_to(hit, digit, way) for digit in string.digits)

    def after(self, hits, words):
        """The hits with those of the further words, or None. A word may have a size and a colour of its own."""
        if not words:
            return hits
        far = words[0] == FURTHER_RIGHT and len(words) > 1
        word, *others = words[far:]
        last = hits[-1]
        end = ink_end(last)
        rise = last.size if far else last.size // 2
        area = (end - last.size // 3, last.y - rise, self.width if far else end + 2 * last.size, last.y + rise)
        sizes = sorted((size for size in SIZES if last.size / 2.5 <= size <= last.size * 2.5), key=lambda size: abs(size - last.size))
        places = [(sizes, area)] + ([([last.size], self.next_line(last))] if len(hits) >= 4 and not far else [])
        blur = min(self.flaw(hit)[1] for hit in hits)
        for sizes, area in places:
            places_of_word = self.word(word, sizes, area, blur=blur)
            for found in sorted(places_of_word, key=lambda hits: hits[0].x) if far else places_of_word:
                if whole := self.after(hits + found, others):
                    return whole
        return None

    def text(self, text):
        first, *others = text.split()
        for hits in self.word(first, list(SIZES)):
            if whole := self.after(hits, others):
                yield whole

    def stands_alone(self, hits):
        first, last = hits[0], hits[-1]
        return (self.is_bare(first, ink_begin(first) - first.size // 2, ink_begin(first))
                and self.is_bare(last, ink_end(last), ink_end(last) + last.size // 2))


def find(data, size, text, area, best=False):
    """The middle of the text on a picture of BGRX pixels, or None. Of several places `best` takes the highest of those
    where it is no part of a longer text; with "...", the middle of what follows that."""
    picture = Picture(data, size, area)
    if best:
        hits = min(picture.text(text), default=None,
                   key=lambda hits: (not picture.stands_alone(hits), hits[0].y // 8, hits[0].x))
    else:
        hits = next(picture.text(text), None)
    if not hits:
        return None
    SIZES.insert(0, SIZES.pop(SIZES.index(hits[0].size)))
    hits = hits[-len("".join(text.rpartition(f" {FURTHER_RIGHT} ")[2].split())):]
    first, last = hits[0], [hit for hit in hits if abs(hit.y - hits[0].y) <= hit.size // 2][-1]
    return (picture.corner[0] + (ink_begin(first) + ink_end(last)) // 2,
            picture.corner[1] + first.y - first.size * 3 // 8)


if __name__ == "__main__":
    image = Image.open(sys.argv[1]).convert("RGB")
    places = [find(image.tobytes("raw", "BGRX"), image.size, text, (0, 0, *image.size), True) for text in sys.argv[2:]]
    for text, place in zip(sys.argv[2:], places):
        print(text, "at %d %d" % place if place else "is not there")
    sys.exit(None in places)
