"""The venue's tables: what its servers know, and the layout of each record as it goes over the wire.

venue/README.md describes the format. Layouts stand in the tables alone, so that a wrong one in the box shows.
"""
import copy
import pathlib
import re
import struct

NUMBERS = {"i8": "b", "u8": "B", "i16": "<h", "u16": "<H", "i32": "<i", "u32": "<I", "i64": "<q", "u64": "<Q",
           "f32": "<f", "f64": "<d"}
FIELD = re.compile(r"^(\d+)\s+(\w+)\s+(\S+)(?:\s*=\s*(.*))?$")
KEY = r"(?:[A-Za-z_]\w*|\d\d?(?=:(?:NULL|\d+\\photo\\)))"  # questions for photos number their files
ASKED = re.compile(rf"(?:^|\s)({KEY}):(.*?)(?=\s+{KEY}:|\s*$)", re.S)
ANY = ("", "0", "NULL", "-1")
STATE = re.compile(r"\$(?:([A-Za-z_]\w*)|\{([^{}]+)\})", re.A)  # $name or ${any name}
SCRIPTS = {1: "shift_jis", 2: "euc_kr"}  # upper half of a song's kind


def to_gbk(text):
    return text.encode("gb18030", "replace")


def from_gbk(data):
    return data.decode("gb18030", "replace")


def script_of(row):
    """The code page of a song's name."""
    return SCRIPTS.get(int(row.get("kind") or 0) >> 4, "gb18030")


def without_comment(line):
    return re.sub(r"\s#\s.*|^\s*#.*", "", line).strip()


class Fault(Exception):
    pass


class Layout:
    """A record's fields by offset and type; a field without a column in the row takes the value after "="."""

    def __init__(self, size):
        self.size = size
        self.fields = []

    def add(self, line):
        found = FIELD.match(line)
        if not found:
            raise Fault(f"no field: {line}")
        offset, kind, name, preset = int(found[1]), found[2], found[3], found[4]
        size = struct.calcsize(NUMBERS[kind]) if kind in NUMBERS else int(re.sub(r"^(text|name|utf8_|bytes)", "", kind))
        if offset + size > self.size:
            raise Fault(f"{name} ends behind the record's {self.size} bytes")
        self.fields.append((offset, kind, size, name, preset))

    def pack(self, row):
        record = bytearray(self.size)
        for offset, kind, size, name, preset in self.fields:
            value = row.get(name, preset)
            if value is None:
                continue
            if kind in NUMBERS:
                number = float(value) if kind[0] == "f" else int(str(value) or "0", 0)
                record[offset:offset + size] = struct.pack(NUMBERS[kind], number)
            else:
                script = script_of(row) if kind.startswith("name") else None
                record[offset:offset + size] = self.text(kind, size, value, script).ljust(size, b"\0")
        return bytes(record)

    @staticmethod
    def text(kind, size, value, encoding=None):
        if isinstance(value, bytes):
            return value[:size]
        if kind.startswith("bytes"):
            return bytes.fromhex(value)[:size]
        encoding = encoding or ("utf-8" if kind.startswith("utf8") else "gb18030")
        data = str(value).encode(encoding, "replace")
        while len(data) > size:  # never half a character
            value = value[:-1]
            data = value.encode(encoding, "replace")
        return data


class Request:
    """One command that a query server answers."""

    def __init__(self, name):
        self.name = name
        self.ports = (3233,)
        self.layout = None
        self.rows = []
        self.source = None
        self.conditions = []
        self.skip = self.take = None
        self.count = None
        self.file = self.json = None
        self.overrules = False  # a reply in Python
        self.sized = False
        self.same = None


class Tables:
    def __init__(self, folders):
        self.lists = {}
        self.layouts = {}
        self.requests = {}
        self.pages = {}
        self.texts = {}
        self.at_port = {}
        self.state = {}
        self.absent = []
        self.list_columns = {}
        for number, folder in enumerate(folders):
            self.own = set()  # a later folder's requests take the place of earlier ones
            self.more, self.blocks = [], []
            for path in sorted(pathlib.Path(folder).glob("*.txt")):
                self.read(path)
            for name, columns, line in self.more:
                try:
                    self.add_row(name, line, columns)
                except Fault as fault:
                    raise SystemExit(f"{folder}: more {name}: {fault}") from None
            for block in self.blocks:
                block.overrules = number > 0 and bool(block.count or block.json or block.file or block.rows)
        for (name, port), request in list(self.at_port.items()):
            if request.same:
                same = self.requests[name] = copy.copy(self.requests[request.same.lower()])
                self.at_port.update({(name, each): same for each in (port, *same.ports)})
        for request in self.at_port.values():
            if request.source is not None and request.source not in self.lists:
                raise SystemExit(f"venue/tables: {request.name} takes its rows from {request.source}, which is no list")

    # Reading ---------------------------------------------------------------------------------------------------

    def read(self, path):
        self.columns, self.block, self.into = None, None, None
        for number, line in enumerate(path.read_text(encoding="utf-8").splitlines(), 1):
            text = without_comment(line)
            if not text:
                continue
            try:
                self.line(text, line[0].isspace())
            except (Fault, ValueError, KeyError, IndexError, TypeError, AttributeError) as fault:
                raise SystemExit(f"{path}:{number}: {fault}") from None

    def line(self, text, inside):
        word, _, rest = text.partition(" ")
        rest = rest.strip()
        if inside:
            return self.into(text)
        start = getattr(self, "start_" + word, None)
        if start:
            return start(rest)
        return getattr(self, "set_" + word)(rest)

    def row(self, text):
        self.block.rows.append(read_row(self.columns, text))

    def add_row(self, name, text, columns=None):
        if name not in self.lists:
            raise Fault(f"there is no list {name}")
        self.lists[name].append(read_row(columns or self.list_columns[name], text))

    def start_list(self, rest):
        name, _, columns = rest.partition(":")
        self.block = Request(name.strip())
        self.columns = self.list_columns[name.strip()] = split(columns)
        self.lists[name.strip()] = self.block.rows
        self.into = self.row

    def start_more(self, rest):
        """Further rows for a list of any file."""
        name, _, columns = rest.partition(":")
        self.into = lambda line: self.more.append((name.strip(), columns and split(columns), line))

    def start_state(self, rest):
        def add(line):
            name, value = line.split("=", 1)
            self.state[name.strip()] = value.strip()
        self.into = add

    def start_absent(self, rest):
        self.into = lambda line: self.absent.append(line.lower())

    def start_layout(self, rest):
        name, size = rest.split()
        self.layouts[name] = Layout(int(size))
        self.into = self.layouts[name].add

    def start_request(self, rest):
        name, *ports = rest.split()
        self.block = Request(name)
        self.blocks.append(self.block)
        if ports:
            self.block.ports = tuple(int(port) for port in ports)
        for key in ((name.lower(), port) for port in self.block.ports):
            if key in self.own:
                raise Fault(f"{name} stands twice")
            self.own.add(key)
            self.at_port[key] = self.block
        self.requests[name.lower()] = self.block
        self.columns, self.into = None, None

    def start_page(self, rest):
        """What the web or the transfer server answers to a path."""
        self.block = Request(rest)
        self.blocks.append(self.block)
        self.pages[rest.lower().strip("/")] = self.block

    def start_texts(self, rest):
        """Numbered texts: "91 Welcome"."""
        numbered = self.texts.setdefault(rest, {})

        def add(line):
            number, _, text = line.partition(" ")
            numbered[int(number)] = text.strip()
        self.into = add

    def set_record(self, rest):
        if rest.isdigit():
            self.block.layout = Layout(int(rest))
            self.into = self.block.layout.add
        else:
            self.block.layout = self.layouts[rest]

    def set_rows(self, rest):
        self.columns = split(rest) if rest else [field[3] for field in self.block.layout.fields]
        self.into = self.row

    def set_from(self, rest):
        source, _, conditions = rest.partition(" where ")
        self.block.source = source.strip()
        for condition in filter(None, conditions.split(" and ")):
            column, sign, key = condition.split()
            if sign not in ("=", "~", "^"):
                raise Fault(f"no comparison: {sign}")
            self.block.conditions.append((column, sign, key.lower()))

    def set_as(self, rest):
        self.block.same = rest

    def set_skip(self, rest):
        self.block.skip = rest.lower()

    def set_take(self, rest):
        self.block.take = rest.lower()

    def set_count(self, rest):
        self.block.count = rest if "$" in rest else str(int(rest))

    def set_file(self, rest):
        self.block.file = rest

    def set_json(self, rest):
        self.block.json = (self.block.json or "") + rest
        self.into = self.set_json

    def set_sized(self, rest):
        self.block.sized = True

    # Answering -------------------------------------------------------------------------------------------------

    def request(self, name, port):
        return self.at_port.get((name.lower(), port))

    def with_state(self, text):
        """Puts the state's values in place of $name."""
        return STATE.sub(lambda found: str(self.state.get(found[1] or found[2], found[0])), text)

    def fill(self, text, asked):
        """And what was asked for in place of {Key}."""
        return re.sub(r"\{(\w+)\}", lambda found: asked.get(found[1].lower(), ""), self.with_state(text))

    def select(self, request, asked):
        """The rows that a request's conditions leave: "=" equal, "~" equal or any for 0, "^" begins with or any."""
        rows = request.rows if request.source is None else self.lists[request.source]
        for column, sign, key in request.conditions:
            wanted = asked.get(key, "").lower()
            if wanted.upper() in {"~": ANY, "^": ("", "NULL")}.get(sign, ()):
                continue
            fits = str.startswith if sign == "^" else str.__eq__
            rows = [row for row in rows if fits(str(row.get(column, "")).lower(), wanted)]
        first = int(asked.get(request.skip) or 0) if request.skip else 0
        most = int(asked.get(request.take) or 0) if request.take else 0
        return rows[first:first + most] if most else rows[first:]

    def pack(self, request, rows):
        """A query server's answer with these rows."""
        length = struct.pack("<i", request.layout.size) if request.sized and rows else b""
        rows = [{column: self.with_state(value) if isinstance(value, str) and "$" in value else value
                 for column, value in row.items()} for row in rows]
        return struct.pack("<i", len(rows)) + length + b"".join(map(request.layout.pack, rows))


def clip(song):
    """The file of a song's video or sound."""
    ends = {"ps": ".mpg", "ts": ".ts", "mp3": ".MP3", "wav": ".WAV", "package": "_QY.bin"}
    return (song["id"] if song["seconds"] != "0" else "any") + ends[song["stream"]]


def split(text):
    return [part.strip() for part in text.split("|")]


def read_row(columns, text):
    values = split(text)
    if len(values) > len(columns):
        raise Fault(f"{len(values)} values for {len(columns)} columns")
    return dict(zip(columns, values))


def read_asked(text):
    """"Name Key:value Key:value" -> name, {key: value}."""
    text = text.rstrip("\r\n\0 ")
    name, _, rest = text.partition(" ")
    return name.strip(), {key.lower(): value.strip() for key, value in ASKED.findall(rest)}
