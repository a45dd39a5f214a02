"""Makes what the venue serves and what is too big to be kept: python3 venue/content FOLDER

Every other module here has a function make(folder); it makes only what is missing or older than the module.
"""
import importlib
import pathlib
import sys

here = pathlib.Path(__file__).resolve().parent
folder = pathlib.Path(sys.argv[1]).resolve()
folder.mkdir(parents=True, exist_ok=True)
whole = folder / "whole"  # there once all has been made
if not whole.exists():
    print("Making the demo's songs and pictures. This takes some minutes, but only once.", flush=True)
try:
    for path in sorted(here.glob("[a-z]*.py")):
        module = importlib.import_module(path.stem)
        if hasattr(module, "make"):
            module.make(folder)
    whole.touch()
except KeyboardInterrupt:
    sys.exit(130)
