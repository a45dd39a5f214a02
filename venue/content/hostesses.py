"""The hostesses' photos, but for one that is missing."""
from drawing import missing
from users import head


def make(folder):
    for serial in set(range(101, 126)) - {112}:
        if missing(path := folder / f"web/3Dvip/{serial}big.bmp", __file__):
            head(serial).resize((256, 256)).convert("RGBA").save(path)
