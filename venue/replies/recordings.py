"""The room's recordings: what its guests sang, added by the box and deleted by them; and what the transfer server has been
told of them."""
import json

from replies import reply

SUNG = (1001, 1006, 1003, 1012, 1020, 1004, 1031, 1007, 1015, 1042, 1002, 1023, 1011)


def recordings(venue):
    """A file's name begins with four digits, the song's number in seven, and a line."""
    if not hasattr(venue, "recordings"):
        songs = {row["id"]: row for row in venue.tables.lists["songs"]}
        venue.recordings = [{"name": f"{n:04}{int(songs[str(number)]['serial']):07}_{songs[str(number)]['name']}.wav", "url": f"{number}1",
                             "uploaded": int(n % 5 == 3)} for n, number in enumerate(SUNG) if str(number) in songs]
        venue.reported = {row["name"] for row in venue.recordings}
    return venue.recordings


@reply("Lookup_RecordWithUserID")
def look_up(venue, asked):
    return recordings(venue)


@reply("DeleteRecordWithSongname")
def delete(venue, asked):
    before = len(recordings(venue))
    venue.recordings = [row for row in venue.recordings if row["name"] != asked["songname"]]
    return 0 if len(venue.recordings) < before else 1


@reply("DeleteRecordFile")
def delete_all(venue, asked):
    """A room that opens: they are the last party's."""
    recordings(venue).clear()
    return 1


@reply("Add_RecordWithUserID")
def add(venue, asked):
    recordings(venue).append({"name": asked["name"], "url": asked["videourl"], "kind": asked["type"]})
    return 0


@reply("UpdateRecordUpLoadFlagWithUserID")
def uploaded(venue, asked):
    for row in recordings(venue):
        if row["name"] == asked["songname"]:
            row["uploaded"] = 1
    return 0


@reply("stb/saverecordmeta")
def save_facts(venue, asked):
    recordings(venue)
    venue.reported.add(json.loads(asked["body"])["recordname"])
    return {"code": 1}


@reply("stb/getrecordmeta")
def facts(venue, asked):
    recordings(venue)
    if json.loads(asked["body"])["recordname"] not in venue.reported:
        return {"code": 0}
    return {"code": 1, "data": {"roomname": "520包厢", "ktvname": "星光量贩", "score": "92.5", "calorie": "18.6", "time": "2026-12-24 21:08"}}
