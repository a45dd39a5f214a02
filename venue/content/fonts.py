"""The four fonts that a box asks for: one face with all scripts serves for each."""
import shutil

from drawing import FONT, missing


def make(folder):
    for name in ("yahei.TTF", "jp.TTF", "kr.TTF", "fzltchj.TTF"):
        if missing(folder / name, __file__):
            shutil.copyfile(FONT, folder / name)
