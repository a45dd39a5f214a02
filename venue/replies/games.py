"""The games' description and their cloud services: heroes, prizes, orders for stars, and the cache of levels.

A script pays with `set order.ID paid`, and reads or sets a room's level as the state `level`.
"""
import hashlib
import io
import json

from replies import reply
from replies.codes import picture

WEB = "http://10.10.1.1/"
GAME_DATA = "cloud/DataHandle/admin.php?a="
ORDER_STATES = {"open": 1, "paid": 3, "cancelled": 4}


def local(pictures):
    """Where the transfer server holds the pictures of these addresses."""
    return {hashlib.md5(url.encode()).hexdigest(): WEB + path for url, path in pictures.items()}


def local_code(text):
    return local({text: f"games/code.png?text={text}"})


@reply("games/code.png")
def code(venue, asked):
    out = io.BytesIO()
    picture(asked["text"], 240).save(out, "PNG")
    return out.getvalue()


# ---- The star-slap game

@reply("Game/papapa/data.json")
def description(venue, asked):
    def star(row):
        poses = {pose: f"star_{row['id']}_{pose}.png" for pose in ("show", "start", "hit", "fall", "pain", "out")}
        return {"Attacked_ID": row["id"], "Attacked_Name": row["name"], "fee": row["fee"], "Attacked_Count": row["hits"],
                "Attacked_Name_pic": "star_name.png", "AttackedPicture": poses}

    def prop(n):
        return {"gameprop_id": str(n), "gameprop_name": f"道具{n}", "gameprop_hittime": str(n * 5), "gameprop_tvtime": "4",
                "gameprop_url": {use: f"prop_{n}_{use}.png" for use in ("show", "fly", "hit", "down")}}

    return {"startTime": str(venue.state["star_slap_minutes"]), "ClientView": "page.hst", "TopMenu_Success2": "won.hst",
            "TopMenu_fail": "lost.hst", "TopMenu_Pay": "pay.hst", "TopMenu_PayResult": "paid.hst",
            "Attack": {"Attack_ID": "1", "Attack_Name": "麦霸", "Attack_Name_pic": "attacker_name.png",
                       "AttackPicture": [f"attack_{frame}.png" for frame in range(4)]},
            "AttackedList": [star(row) for row in venue.tables.lists["stars"]], "PropList": [prop(n) for n in range(1, 6)]}


@reply(GAME_DATA + "GetPaPaPaPeopleHeroes")
def heroes(venue, asked):
    rows = dict(enumerate(venue.tables.lists["heroes"], 1))
    return {"code": "1", "local": local({f"http://heads.test/{n}": f"Game/papapa/star_{n}_show.png" for n in rows}),
            "datainfo": [{"Name": row["name"], "PaPaTarget": row["star"], "Count": int(row["hits"]),
                          "UserPic": f"http://heads.test/{n}"} for n, row in rows.items()]}


@reply("cloud/ticket/startDraw")
def draw_prize(venue, asked):
    if venue.state["has_prizes"] != "1":
        return {"status": 0}
    return {"status": 1, "data": [{"name": "代金券", "price": 20, "qr_url": "http://prize.test/20"}]}


@reply("cloud/pay/wechat")
def order_star(venue, asked):
    number = venue.state["star_orders"] = int(venue.state.get("star_orders", 0)) + 1
    order, url = f"STAR{number}", f"http://pay.test/STAR{number}"
    venue.state[f"order.{order}"] = "open"
    return {"msg": "SUCCESS", "code": 1, "result": {"order_id": order, "prepay_id": f"P{number}", "qrcode_url": url},
            "local": local_code(url)}


@reply("cloud/pay/query")
def query_order(venue, asked):
    return {"msg": "SUCCESS", "code": 1, "result": [{"state": ORDER_STATES[venue.state[f"order.{asked['order_id']}"]]}]}


@reply("cloud/pay/cancel")
def cancel_order(venue, asked):
    order = f"order.{asked['order_id']}"
    if venue.state[order] == "paid":
        return {"code": 0}
    venue.state[order] = "cancelled"
    return {"code": 1}


# ---- The level game

@reply("GetGameSongInfo")
def songs_of_level(venue, asked):
    """Those with enough sentences to use up the oil of a singer who stays silent."""
    return sorted((song for song in venue.tables.lists["songs"] if song["scored"] == "1" and int(song["seconds"]) >= 20),
                  key=lambda song: int(song["seconds"]))


@reply("stb/readcache")
def read_level(venue, asked):
    return f"Level={venue.state['level']}" if "level" in venue.state else ""


@reply("stb/writecache")
def write_level(venue, asked):
    venue.state["level"] = json.loads(asked["body"])["value"].removeprefix("Level=")
    return "OK"


@reply(GAME_DATA + "GetSecondGameprize")
def claimed_level(venue, asked):
    return {"code": "1", "datainfo": {"Level": str(venue.state["claimed_level"])}}


@reply(GAME_DATA + "GetSecondGamecode")
def reward(venue, asked):
    url = "http://reward.test/level"
    return {"code": "1", "datainfo": {"url": url}, "local": local_code(url)}
