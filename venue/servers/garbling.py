"""Nonsense in a sound answer: its length stays, so that it gets past the wire and reaches whoever reads the values."""
import re
import struct

NUMBERS = (0, -1, -2, 1, 7, 255, 1000, 65536, 0x7fffffff, -0x80000000)
FILLINGS = (b"\0", b"\xff", b"\xb0", b"9", b"W", b"%s%n", b"|", b",", b"../")
WORDS = ("", "0", "-1", "2147483647", "99999999999999999999", "1e99", "%s%n", "|", "长" * 600)
JSON_VALUES = (b"0", b"-1", b"99", b'""', b"[]", b"{}", b"null", b"[{}]", b"1e99", b'"%s%n"', b'"-1"', b"2147483647", b'"2147483647"')
JSON_VALUE = re.compile(rb'(?<=":) ?(?:"(?:[^"\\]|\\.)*"|[-\d.]+)')


def garble(data, dice):
    if data[:1] in (b"{", b"[") and dice.random() < 0.9:
        return garble_json(data, dice)
    data = bytearray(data)
    for _ in range(dice.choice((1, 3, 10, 40)) if data else 0):
        at = dice.randrange(min(len(data), dice.choice((64, 1024, len(data))))) // 4 * 4
        if dice.random() < 0.7:
            piece = struct.pack("<i", dice.choice(NUMBERS))
        else:
            piece = dice.choice(FILLINGS) * dice.choice((4, 64, 600))
        data[at:at + len(piece)] = piece[:len(data) - at]
    return bytes(data)


def garble_json(data, dice):
    share = dice.choice((0.05, 0.2, 0.5))

    def other(found):
        fitting = [value for value in JSON_VALUES if len(value) <= len(found[0])]
        return dice.choice(fitting).ljust(len(found[0])) if dice.random() < share else found[0]
    return JSON_VALUE.sub(other, data)
