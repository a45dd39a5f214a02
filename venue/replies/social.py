"""Medleys, the boards of the photo red packets, confessions and shared recordings."""
import urllib.parse

from replies import reply
from replies.codes import bmp
from replies.letters import letters
from replies.users import user_of, with_head

CLOUD = 11210


@reply("GetChuanshaoSearchFullNameSongs")
def medley_songs(venue, asked):
    """Only songs with a video have a climax."""
    songs = venue.tables.select(venue.tables.requests["getchuanshaosearchfullnamesongs"], asked)
    return [song for song in songs if song["stream"] in ("ps", "ts") and song["advertisement"] == "0"]


@reply("Lookup_ChuanShao_CanSelectLetter_WINPHONELength")
def medley_letters(venue, asked):
    return letters(venue, asked, "GetChuanshaoSearchFullNameSongs")


@reply("cloud/interface/room/getusers.php")
def gender(venue, asked):
    """Users with an odd number are women."""
    user = asked["uid"]
    return {"code": 0, "data": {"gender": str(int(user[1:]) % 2 + 1)}} if user.startswith("u") else {"code": 1}


@reply("wx_image_show_io")
def board(venue, asked):
    def rank(row):
        user = with_head(user_of(venue, row["id"]))
        return {"id": row["id"], "name": user["name"], "head": user["head"], "input": int(row["input"]), "output": int(row["output"])}

    def ranked(amount):
        return sorted((rank(row) for row in rows if int(row[amount])), key=lambda user: -user[amount])

    rows = venue.tables.lists["red_packets"]
    last_week = [rank({"id": "u7", "input": 777, "output": 0}), rank({"id": "u4", "input": 0, "output": 444})]
    boards = {"0": ranked("input"), "1": ranked("output"), "2": last_week, "9": [rank(row) for row in rows if row["room"] == "1"]}
    return {"result": boards[asked["type"]]}


@reply("GetUniversalAdList", port=11208)
def advertisement(venue, asked):
    """That of the boards is a file below /gif; the others stand in the table."""
    if asked.get("roomtype") != "5":
        return venue.tables.fill(venue.tables.requests["getuniversaladlist"].json, asked)
    return {"code": 200, "total": 1, "list": [{"szAdType": "image", "nAd_ID": 32, "nAdTime": 8, "szAdUrl": "boards.png"}]}


@reply("GetRecordQrPicture", port=CLOUD)
def recording_code(venue, asked):
    return bmp("http://record.test/" + urllib.parse.quote(asked["name"][:11]), int(asked["width"]))
