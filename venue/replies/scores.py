"""How loud the singers of the songs are, for the scores: the box takes only songs with a number of seven digits."""
import json

from replies import reply

LONGEST = 600


@reply("Lookup_Mp3_JsonAndTxt")
def reference(venue, asked):
    serial = asked[""].removeprefix("Mp3_ID ")
    song = next((song for song in venue.tables.lists["songs"] if song["serial"] == serial), None)
    if not song or song["scored"] != "1" or len(song["serial"]) < 7:
        return 0
    seconds = int(song["seconds"]) or LONGEST
    sentences = [[begin * 1000 + 500, begin * 1000 + 3200] for begin in range(0, seconds - 3, 3)]
    return json.dumps({"step": 100, "curve": [90] * (seconds * 10), "sentences": sentences}).encode() + b"\r\n"
