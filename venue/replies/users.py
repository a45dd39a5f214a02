"""The cloud's users, the community's accounts and the guests' own libraries."""
from replies import reply
from replies.community import photos

CLOUD, COMMUNITY, PICTURES = 11210, 11000, 3269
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


def songs_from(venue, first, count):
    songs = [song for song in venue.tables.lists["songs"] if song["language"] == "2"]
    return [songs[(first + n) % len(songs)] for n in range(count)]


@reply("GetLonginUserPreferSong", port=CLOUD)
def preferred_songs(venue, asked):
    if not asked["userid"].startswith("u"):  # the medley's mascot
        return []
    return songs_from(venue, int(asked["userid"][1:]) - 1, 12)


@reply("GetLoginUserWouldLikeSong", port=CLOUD)
def offered_songs(venue, asked):
    return songs_from(venue, int(asked["userid"][1:]) + 11, 7)


@reply("GetUserNameLikeTheSameSong", port=CLOUD)
def same_taste(venue, asked):
    return [with_head(user) for user in venue.tables.lists["cloud_users"] if user["id"] != asked["userid"]][2:7]


@reply("GetUserInfoWhoFlashLoginUser", port=CLOUD)
def flashers(venue, asked):
    return [with_head(user_of(venue, flasher["id"])) for flasher in reversed(venue.tables.lists["flashers"])]


def ranked(users, kind):
    """Kind 0 counts all songs; 1 to 3 those of the day, the week and the month."""
    counted = [{**user, "songs": int(user["songs"]) % (10_000, 9, 40, 130)[int(kind)]} for user in users]
    return [{**user, "rank": n} for n, user in enumerate(sorted(counted, key=lambda user: -user["songs"]), 1)]


@reply("GetLoginUserRankingList", port=CLOUD)
def room_ranking(venue, asked):
    return ranked(room_users(venue), asked["type"])


@reply("GetRankingList", port=CLOUD)
def area_ranking(venue, asked):
    return ranked([with_head(user_of(venue, f"u{n + 1}")) for n in range(int(venue.state["ranked_users"]))], asked["type"])


# ---- The community

def account_of(venue, asked):
    return next((user for user in venue.tables.lists["accounts"] if user["account"] == asked.get("useraccountnumber")), None)


@reply("NewUserLogin", port=COMMUNITY)
def log_in(venue, asked):
    user = account_of(venue, asked)
    if not user:
        return -7
    return [{**user, "photo": f"{user['id']}.bmp"}] if user["digest"] == asked.get("password") else -6


@reply("InsertRegist", port=COMMUNITY)
def register(venue, asked):
    accounts = venue.tables.lists["accounts"]
    if account_of(venue, asked):
        return -1
    if any(user["nickname"] == asked["usernickname"] for user in accounts):
        return -3
    accounts.append({"account": asked["useraccountnumber"], "digest": asked["password"], "id": str(901 + len(accounts)),
                     "nickname": asked["usernickname"]})
    return 1


@reply("GetMasterPhoto", port=PICTURES)
def photo(venue, asked):
    return photos(asked, 14, 154)


# ---- Libraries

@reply("Login_MyLib")
def library_login(venue, asked):
    """0 lets in: every mobile number."""
    return 0 if asked["mobile_no"].startswith("1") else 1


@reply("New3D_Get_FullNameMyLibMedias")
def library_songs(venue, asked):
    return songs_from(venue, 0, 8)
