"""Films: the catalogue of tables/films.txt, and orders.

An order is the state film_order.NUMBER: open, paid or cancelled. What a paid one has bought may be watched for
film_seconds, the partner's package for film_package_seconds.
"""
import io
import struct

from replies import Raw, reply
from replies.codes import picture
from servers.film_partner import PORT
from tables import to_gbk

CLOUD = 11210
OWN, PARTNER, FIRST_OF_PARTNER = 1, 2, 100
FILM, PACKAGE = "1", "4"
TRAILER_SECONDS = 10
SYNOPSIS = ("一封迟到了二十年的信，把{name}里的几个人重新带回同一个地方。他们各自藏着一段没有说完的往事，也各自以为早已把它放下。"
            "三天两夜里，旧友重逢，误会揭开，有人选择留下，有人再次出发。影片用细腻的镜头和克制的对白，讲述普通人在告别与和解之间的"
            "犹豫，以及那些终于说出口的话。")


def listed(records, message="成功"):
    return {"code": 200, "msg": message, "total": len(records), "list": records}


def refused(message):
    return {"code": 500, "msg": message, "total": 0, "list": []}


def address(venue, name):
    return f"http://{venue.address}/films/{name}.png"


def row_of(venue, name, number):
    return next((row for row in venue.tables.lists[name] if row["id"] == str(number)), None)


def is_partners(film):
    return int(film["id"]) >= FIRST_OF_PARTNER


def library_of(asked):
    return asked["libraryid"] if asked["libraryid"] != "0" else str(OWN)


def item(venue, film):
    partners = is_partners(film)
    label = "" if partners else address(venue, "charged" if float(film["price"]) else "free")
    return {"nID": 0 if partners else int(film["id"]), "szName": film["name"], "szLTLabelUrl": label,
            "szPicUrl": address(venue, "poster" + film["id"]), "nIsBelongtoSM": int(partners),
            "szSMuuID": "sm-" + film["id"] if partners else ""}


# ---- The catalogue

@reply("GetSystemSettingInfoValuebyName")
def setting(venue, asked):
    value = {"movieserver": venue.state["film_server"], "movieport": str(PORT)}.get(asked["settinginfo_name"])
    return Raw(struct.pack("<i200x1000s", 1, to_gbk(value))) if value else 0


@reply("GetMovieLeftNav", port=CLOUD)
def libraries(venue, asked):
    return listed([{"libraryid": OWN, "lsmovie": 1},
                   {"libraryid": PARTNER, "lsmovie": 0, "szSMPrice": "30", "szSMBuyHint": "包场畅看全部影片",
                    "szSMBoughtHint": "已购 <包场影库> 随心看", "isbuy": int(has_paid(venue, PACKAGE, PARTNER)),
                    "watchtime": int(venue.state["film_package_seconds"])}])


@reply("GetMovieTypeInfo_NewVersion", port=CLOUD)
def categories(venue, asked):
    rows = [row for row in venue.tables.lists["film_categories"] if row["library"] == library_of(asked)]
    return listed([{"nID": int(row["id"]), "szName": row["name"], "nIsFirstPage": int(row is rows[0]),
                    "szBGUrl": address(venue, "library" + row["library"])} for row in rows])


@reply("GetKTVMovieFirstPageModuleInfo_NewVersion", port=CLOUD)
def first_page(venue, asked):
    def tile(row):
        if row["kind"] == FILM:
            about = item(venue, row_of(venue, "films", row["id"]))
        else:
            about = {"nID": int(row["id"]), "szName": row_of(venue, "film_categories", row["id"])["name"],
                     "szBGUrl": address(venue, "topic")}
        return {**about, "nType": int(row["kind"]), "szPicUrl": address(venue, "tile" + row["id"]),
                "nX": int(row["x"]), "nY": int(row["y"]), "nW": int(row["width"]), "nH": int(row["height"])}
    return listed([tile(row) for row in venue.tables.lists["film_tiles"] if row["library"] == library_of(asked)])


@reply("GetKTVMovieListInfo_NewVersion", port=CLOUD)
def films_of(venue, asked):
    category = row_of(venue, "film_categories", asked["moduleid"])
    if not category:
        return refused("没有这个分类")
    return listed([{"paystate": 0, "data": [item(venue, row_of(venue, "films", n)) for n in category["films"].split()]}])


@reply("GetKTVMovieSearchListInfo_NewVersion_RongHe", port=CLOUD)
def search(venue, asked):
    return listed([item(venue, film) for film in venue.tables.lists["films"] if asked["searchstr"] in film["name"]])


def film_asked_for(venue, asked):
    return row_of(venue, "films", asked.get("szsmuuid", "").removeprefix("sm-") or asked["movieid"])


@reply("GetRecommendMovie_NewVersion", port=CLOUD)
def recommended(venue, asked):
    shown, partners = film_asked_for(venue, asked), library_of(asked) == str(PARTNER)
    return listed([item(venue, film) for film in venue.tables.lists["films"]
                   if film is not shown and is_partners(film) == partners][:4])


@reply("GetMovieDetailInfo_NewVersion", port=CLOUD)
def detail(venue, asked):
    film = film_asked_for(venue, asked)
    if not film:
        return refused("没有这部电影")
    partners = is_partners(film)
    photos = [address(venue, f"photo{n}") for n in range(4)]
    return listed([{
        "nMovieID": 0 if partners else int(film["id"]), "movieuuid": item(venue, film)["szSMuuID"],
        "szMovieName": film["name"], "szMoviePrice": film["price"], "szMovieScore": film["score"],
        "nMovieRepeatTime": int(venue.state["film_package_seconds" if partners else "film_seconds"]),
        "nMovieFileLength": int(film["minutes"]) * 60, "nMoviePreFileLength": TRAILER_SECONDS, "nMovieVolumePercent": 8,
        "szMovieTime": film["year"] + "-05-01", "szMovieType": film["genres"], "szMovieRegion": film["region"],
        "szMovieDirectorName": film["directors"], "szMovieActor": film["actors"],
        "szMovieReview": SYNOPSIS.format(name=f"《{film['name']}》"), "szMoviePosterUrl": address(venue, "poster" + film["id"]),
        "szMovieFile": "" if partners else "D:\\video\\" + film["file"],
        "szMoviePreFile": "" if partners else "D:\\video\\trailer.mpg",
        "szMovieStagePic": photos, "szMovieSmallStagePic": photos, "nMovieIsPackPayedFlag": 0}])


@reply("GetMovieDetailInfo", port=CLOUD)
def older_detail(venue, asked):
    return [{**film_asked_for(venue, asked), "viewing": film["nMovieRepeatTime"], "trailer_seconds": TRAILER_SECONDS,
             "seconds": film["nMovieFileLength"], "poster": film["szMoviePosterUrl"], "trailer": film["szMoviePreFile"],
             "file": film["szMovieFile"], "synopsis": film["szMovieReview"]} for film in detail(venue, asked)["list"]]


@reply("CheckFileExistWithPath")
def has_file(venue, asked):
    return int(bool(venue.path("video/" + asked[""].replace("\\", "/").rpartition("/")[2])))


# ---- Orders

def has_paid(venue, kind, number):
    return any(goods == f"{kind} {number}" and venue.state[name.replace("goods", "order")] == "paid"
               for name, goods in venue.state.items() if name.startswith("film_goods."))


def pay_state(venue, film):
    """0 unpaid, 1 paid, 2 used up; and the seconds left."""
    seconds = int(venue.state["film_seconds"])
    return ((1, seconds) if seconds else (2, 0)) if has_paid(venue, FILM, film) else (0, 0)


@reply("GetMovieWheatherDemanded_NewVersion", port=CLOUD)
def demanded(venue, asked):
    state, seconds = pay_state(venue, asked["id"])
    return listed([{"PayState": state, "PlayRate": 0, "watchtime": seconds}])


@reply("GetMovieWheatherDemanded", port=CLOUD)
def older_demanded(venue, asked):
    return [dict(zip(("state", "seconds"), pay_state(venue, asked["movieid"])))]


@reply("GetMoviePayQRCodeImageByString_NewVersion", port=CLOUD)
def order(venue, asked):
    number = f"F{1001 + sum(name.startswith('film_goods.') for name in venue.state)}"
    venue.state.update({f"film_order.{number}": "open", f"film_goods.{number}": f"{asked['ntype']} {asked['id']}"})
    return listed([{"QRCodeUrl": f"http://{venue.address}/films/code?order={number}", "OrderID": number, "OrderState": 1}])


@reply("films/code")
def code(venue, asked):
    data = io.BytesIO()
    picture("http://pay.test/film/" + asked["order"], 185).save(data, "PNG")
    return data.getvalue()


@reply("CancelMoviePayOrder_NewVersion", port=CLOUD)
def cancel(venue, asked):
    name = "film_order." + asked["orderid"]
    if venue.state.get(name) == "paid":
        return refused("订单已支付，无法取消")
    venue.state[name] = "cancelled"
    return listed([], "订单已取消")
