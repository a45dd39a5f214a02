"""What the compiler does not see: sources.py FOLDER... (run in src/; the folders in their order).

A folder includes only folders before it, and so do the first rooms of ktv/ and ui/.
Texts are GBK, so each of their characters is one of GBK's.
Each message code and each draw code has its row in the table of its thread.
Each page and pop-up has an id of its own.
"""
import pathlib
import re
import sys

INCLUDE = re.compile(r'^\s*#\s*include\s*["<]([^">]+)[">]')
TEXT = re.compile(r'(\w*)"((?:[^"\\]|\\.)*)"')
order = sys.argv[1:]
faults = []
FIRST_ROOMS = {"ktv": ["net"], "ui": ["window", "skin", "keyboards", "lists"]}
TABLES = {"ktv/message_codes.h": "app/window_proc.cpp", "ktv/draw_codes.h": "ui/shell/draw_proc.cpp"}
WINDOW = re.compile(r"^constexpr uint32_t (k\w+(?:Page|PopUp)|MODULE_\w+) = (0x\w{8});", re.M)
SHARED = {"0x0f350006", "0x0f35000e", "0x0f35000f"}  # two pop-ups have each of these


def rank(parts):
    """Of a file within its folder: the folder's own files, its first rooms in their order, then all other rooms."""
    rooms = FIRST_ROOMS.get(parts[0], [])
    if len(parts) < 3 or not rooms:
        return -1
    return rooms.index(parts[1]) if parts[1] in rooms else len(rooms)


def check(path, line):
    folder = path.parts[0]
    included = INCLUDE.match(line)
    if included:
        target = included[1].split("/")[0]
        if ".." in included[1]:
            return f"name {included[1]} by its place in src/"
        if target in order and order.index(target) > order.index(folder):
            return f"{folder} may not include {included[1]}"
        if target == folder and 0 <= rank(path.parts) < rank(included[1].split("/")):
            return f"{folder}/{path.parts[1]} may not include {included[1]}"
    elif not line.isascii() and not line.lstrip().startswith("//"):
        for prefix, text in TEXT.findall(line):
            if prefix not in ("u8", "u8R") and text != text.encode("gbk", "ignore").decode("gbk"):
                return f'GBK lacks a character of "{text}": write its bytes'
    return None


for path in sorted(pathlib.Path(".").rglob("*")):
    if path.suffix not in (".h", ".cpp", ".c") or len(path.parts) == 1:
        continue
    if path.parts[0] not in order:
        faults.append(f"{path}: {path.parts[0]} is not among the folders of CMakeLists.txt")
        continue
    for number, line in enumerate(path.read_text().splitlines(), 1):
        fault = check(path, line)
        if fault:
            faults.append(f"src/{path}:{number}: {fault}")
for header, table in TABLES.items():
    rows = re.findall(r"^ +\{(\w+),", pathlib.Path(table).read_text(), re.M)
    codes = re.findall(r"^ +(\w+) = ", pathlib.Path(header).read_text(), re.M)
    faults += [f"src/{table}: {code} has no row" for code in codes if code not in rows]
owners = {}
for header in sorted(pathlib.Path(".").rglob("*.h")):
    for name, number in WINDOW.findall(header.read_text()):
        if owners.setdefault(number, name) != name and number not in SHARED:
            faults.append(f"src/{header}: {name} has the id of {owners[number]}")
print("\n".join(faults) or "Every source keeps to the order of the folders and to GBK, and every code has its row.")
sys.exit(bool(faults))
