"""The library that gives the boxes of `./run --clock` a wall clock of their own."""
import pathlib
import subprocess

from drawing import missing

SOURCE = pathlib.Path(__file__).resolve().parents[1] / "clock/clock.c"


def make(folder):
    library = folder / "clock/clock.so"
    if missing(library, SOURCE):
        subprocess.run(["cc", "-shared", "-fPIC", "-O1", "-o", str(library), str(SOURCE)], check=True)
