"""The advertisement that the room sees after every few songs."""
from drawing import missing
from sounds import silent_video


def make(folder):
    if missing(path := folder / "video/1.mpg", __file__):
        silent_video(path, "c0=0x601830:c1=0xa05020", "周末半价", 3)
