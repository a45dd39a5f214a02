#!/usr/bin/env python3
"""code_pages.py FILE writes the tables behind font.cpp: two-byte characters of GBK, Shift_JIS and KS C 5601 to code points."""
import sys


def code_point(codec, lead, trail, unassigned):
    try:
        text = bytes((lead, trail)).decode(codec)
    except UnicodeDecodeError:
        return unassigned
    return ord(text) if len(text) == 1 and ord(text) < 0x10000 else unassigned


def gbk():
    codes = [(lead, trail) for lead in range(0x81, 0xFF) for trail in range(0x40, 0x100)]
    return [code_point("gbk", lead, trail, 0x3000) for lead, trail in codes if (lead, trail) <= (0xFE, 0x81)]


def shift_jis():
    """For each half of the lead bytes the low trail bytes of all of them, then the high ones."""
    cells = []
    for leads in (range(0x81, 0xA0), range(0xE0, 0xF0)):
        for trails in (range(0x40, 0x7F), range(0x80, 0xFD)):
            cells += [code_point("cp932", lead, trail, 0) for lead in leads for trail in trails]
    return cells


def korean(first, last):
    """The edition of 1987, which lacks two symbols."""
    cells = []
    for lead in range(first >> 8, (last >> 8) + 1):
        for trail in range(0xA1, 0xFF):
            code = lead << 8 | trail
            if code <= last:
                cells.append(0 if code in (0xA2E6, 0xA2E7) else code_point("cp949", lead, trail, 0))
    return cells


def korean_of_cp949():
    """All syllables: code page 949 has the rarer ones where a byte is below 0xA1."""
    return [code_point("cp949", lead, trail, 0) for lead in range(0x81, 0xC7) for trail in range(0x41, 0xFF)]


TABLES = {
    "gbkunicode_map": gbk(),
    "jisx0208_1_unicode_map": shift_jis(),
    "ksc5601_symbol_to_unicode": korean(0xA1A1, 0xACF1),
    "ksc5601_hangul_to_unicode": korean(0xB0A1, 0xC8FE),
    "ksc5601_hanja_to_unicode": korean(0xCAA1, 0xFDFE),
    "cp949_hangul_to_unicode": korean_of_cp949(),
}

with open(sys.argv[1], "w") as out:
    for name, cells in TABLES.items():
        print(f"static const uint16_t {name}[{len(cells)}] = {{", file=out)
        for start in range(0, len(cells), 16):
            print(",".join(map(str, cells[start:start + 16])) + ",", file=out)
        print("};", file=out)
