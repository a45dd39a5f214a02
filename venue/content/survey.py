"""The body of the survey's keyboard, with the light line on which the box writes."""
from drawing import missing
from skins import rounded


def make(folder):
    if missing(path := folder / "skin/surveyInput.png", __file__):
        body = rounded((760, 300), 12, "#35265c").copy()
        body.alpha_composite(rounded((748, 59), 10, "#eef0f6"), (6, 2))
        body.save(path)
