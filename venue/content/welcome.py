"""The video that greets a party when its room opens."""
from drawing import missing
from videos import make_clip


def make(folder):
    path = folder / "video/welcome.mpg"
    if missing(path, __file__):
        make_clip(0, path, "欢迎光临", "星光KTV", 8)
