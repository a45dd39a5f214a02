"""The cloud's users: who is in the room."""
from replies import reply

CLOUD = 11210
HEADS = 12


def with_head(user, head=""):
    number = (int(user["id"][1:]) - 1) % HEADS + 1
    return {**user, "head": head or f"http://10.10.1.1/heads/{number}.png"}


def user_of(venue, name):
    """Those whom the table lacks are made up: u13, u14 ..."""
    known = (user for user in venue.tables.lists["cloud_users"] if user["id"] == name)
    return next(known, {"id": name, "name": f"歌友{name[1:]}", "level": int(name[1:]) % 12 + 1, "songs": 10})


def room_users(venue):
    return [with_head(user_of(venue, bound["id"]), bound.get("head")) for bound in reversed(venue.tables.lists["bound_users"])]


@reply("GetLoginUserList", port=CLOUD)
def login_users(venue, asked):
    return room_users(venue)


@reply("DeleteRoomBindUser", port=CLOUD)
@reply("LoginUserNotVisibility", port=CLOUD)
def leave(venue, asked):
    bound = venue.tables.lists["bound_users"]
    staying = [user for user in bound if user["id"] != asked["userid"]]
    has_left = len(staying) < len(bound)
    bound[:] = staying
    return [{"status": int(has_left)}]
