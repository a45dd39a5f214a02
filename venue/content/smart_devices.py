"""The file of a scheme for effects boxes: a header, then a record for each parameter, and the one that saves them."""
import struct

from drawing import missing

PARAMETERS = 359


def make(folder):
    path = folder / "web/SmartDevices/scheme.conf"
    if not missing(path, __file__):
        return
    frames = [b"*W\xb2" + struct.pack(">I", n)[1:] + bytes((0, 0, n % 256)) for n in range(1, PARAMETERS + 1)]
    frames.append(b"*W\xb2\x80" + bytes(5))
    path.write_bytes(bytes(96) + b"".join(struct.pack("<H", len(frame)) + frame for frame in frames))
