"""The scripted guest. A script is UTF-8 text, one command a line; # begins a comment.

README.md tells the commands, which stand in commands/*.py. With several boxes a line may begin with a box's name:
"client: tap 10 10"; without one it means the main box, and for log, heard, unheard and notice any box.
"""
import asyncio
import re

import commands
from commands import PATIENCE, START, ScriptFault, crowding
from tables import STATE, Fault, without_comment

FAULTS = (ScriptFault, Fault, ValueError, TypeError, KeyError, OSError, asyncio.IncompleteReadError)


class Guest:
    def __init__(self, venue, boxes, phone):
        self.venue = venue
        self.boxes = boxes
        self.phone = phone
        self.commands = commands.load()
        self.lines = {"log": [], "heard": [], "notice": []}
        self.patience_at_rest = PATIENCE
        self.seen = {}  # (kind, a box's name): the line after the last match
        self.started = False  # something has been read, or the box has said that it is up
        self.came = asyncio.Event()
        self.expected = []  # parts of what the venue need not know
        self.unknown = asyncio.get_running_loop().create_future()
        self.named = None  # the box that the line names
        self.at = "main"  # the box of lines that name none
        self.script = "guest"
        self.place = ""
        self.status = 0  # of a script that has come to its end
        self.haste = None  # a number: he taps everything twice, and servers answer so many seconds later

    def keep(self, kind, peer, text):
        if kind != "unknown":
            self.lines[kind if kind in self.lines else "heard"].append((peer, text))
            self.came.set()
        elif not self.unknown.done() and not any(part in text for part in self.expected):
            self.unknown.set_result(f"{self.place}: " + " ".join(text.split())[:400])

    async def play(self, path):
        """To the script's end, its first fault, or the first thing that the venue does not know."""
        self.script = f"{path.parent.name}-{path.stem}"
        playing = asyncio.create_task(self.play_lines(path))
        await asyncio.wait([playing, self.unknown], return_when=asyncio.FIRST_COMPLETED)
        if self.unknown.done():
            playing.cancel()
            raise ScriptFault(self.unknown.result())
        return playing.result()

    async def play_lines(self, path):
        for number, line in enumerate(path.read_text(encoding="utf-8").splitlines(), 1):
            await self.play_line(f"{path}:{number}: ", line)
        return self.status

    async def play_line(self, where, line):
        line = without_comment(line)
        if not line:
            return
        self.place = where + line
        try:
            await self.command(line)
        except FAULTS as fault:
            raise ScriptFault(f"{self.place}: {str(fault) or type(fault).__name__}") from None

    async def command(self, line, box=None):
        prefix = re.match(r"(\w+):\s+", line)
        self.named = prefix[1] if prefix else None
        if prefix and self.named not in self.boxes:
            raise ScriptFault(f"there is no box {self.named} with --boxes {len(self.boxes)}")
        word, _, rest = (line[prefix.end():] if prefix else line).partition(" ")
        if word not in self.commands:
            raise ScriptFault("no such command")
        rest = self.venue.tables.with_state(rest.strip())
        if unset := STATE.search(rest):
            raise ScriptFault(f"the venue has no state {unset[1] or unset[2]}")
        command = self.commands[word]
        try:
            return await command(self, box or self.boxes[self.named or self.at], rest)
        except (ValueError, TypeError) as fault:  # a word is missing or wrong: what the command takes says more
            raise ScriptFault(f"{fault}; {command.__doc__.splitlines()[0]}") from None

    @property
    def patience(self):
        return max(round(self.patience_at_rest * crowding()), 0 if self.seen or self.started else START)

    def matches(self, text, line, whole=False):
        """Whether the line holds the text. {name} in the text stands for a word, which becomes that state."""
        parts = re.split(r"\{([A-Za-z_][\w.]*)\}", text)
        if len(parts) == 1:
            return text == line if whole else text in line
        word = "(.+)" if whole else r'([^\s&",;]+)'
        found = (re.fullmatch if whole else re.search)(word.join(map(re.escape, parts[::2])), line)
        if found:
            self.venue.state.update(zip(parts[1::2], found.groups()))
        return bool(found)

    async def next_line(self, kind, text, name, first, seconds):
        """The number of the first line from `first` on that holds the text; None when none comes in time."""
        address = self.boxes[name].address if name else None
        loop = asyncio.get_running_loop()
        end = loop.time() + seconds
        lines = self.lines[kind]
        while True:
            for index in range(first, len(lines)):
                if address in (None, lines[index][0]) and self.matches(text, lines[index][1]):
                    return index
            first = len(lines)
            if loop.time() >= end:
                return None
            self.came.clear()
            try:
                await asyncio.wait_for(self.came.wait(), end - loop.time())
            except asyncio.TimeoutError:
                pass

    def last_lines(self, kind):
        return "".join(f"\n  {peer}: {' '.join(line.split())[:200]}" for peer, line in self.lines[kind][-8:])

    async def expect(self, kind, text, name=None):
        """Waits for a line with the text after the last one that was waited for, and gives it."""
        patience = self.patience
        index = await self.next_line(kind, text, name, self.seen.get((kind, name), 0), patience)
        if index is None:
            raise ScriptFault(f"did not come within {patience} s; the last that came:{self.last_lines(kind)}")
        self.seen[kind, name] = index + 1
        return self.lines[kind][index][1]
