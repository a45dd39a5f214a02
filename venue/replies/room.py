"""Whether the room is open: the state "room", which the venue's commands over the link change too."""
from replies import reply


@reply("OPENROOM")
def is_closed(venue, asked):
    return int(venue.state["room"] != "open")


@reply("RoomCanOrderSongs", port=8899)
def can_order(venue, asked):
    return int(venue.state["room"] == "open")


@reply("CheckNewMediaIsDiscoByID")
def light_of_song(venue, asked):  # 0: no song
    song = int(asked["mediaid"])
    return song and 1 + song % int(asked["nlightnum"])
