"""The songs that wait in the room, as the venue's database keeps them: numbered from 1."""
from replies import reply

WAITING = []  # rows of the song list


def song(venue, media):
    return next((row for row in venue.tables.lists["songs"] if row["id"] == media), None)


def take(number):
    return [WAITING.pop(number - 1)] if 1 <= number <= len(WAITING) else []


@reply("Append_Medias")
def append(venue, asked):
    found = song(venue, asked.get("media_id"))
    if found:
        WAITING.append(found)
    return 1 if found else 0


@reply("Move_Media2Ahead")
def move_ahead(venue, asked):
    # A song that was just added is moved by the count of all songs, with the one that plays.
    WAITING[:0] = take(min(int(asked["list_sequence"]), len(WAITING)))
    return 1


@reply("Remove_Media")
def remove(venue, asked):
    take(int(asked["list_sequence"]))
    return 1


@reply("GetPlaying_Medias")
def playing(venue, asked):
    return [song(venue, row["id"]) for row in venue.tables.lists["playing"]]


@reply("GetStandby_Medias")
def waiting(venue, asked):
    if venue.state["room"] == "closed":  # a party's songs go with it
        WAITING.clear()
    # A script may let songs wait when the box starts or a party moves in.
    WAITING.extend(song(venue, row["id"]) for row in venue.tables.lists["waiting"])
    venue.tables.lists["waiting"].clear()
    return WAITING


@reply("GetSerialNoByID")
def serial(venue, asked):
    found = song(venue, asked.get("media_id"))
    return int(found["serial"]) if found else 0
