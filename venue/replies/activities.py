"""What the room does in the activities: sign-ups, entries, levels and their prizes."""
from replies import reply
from replies.community import community, photos

FAILED, PASSED, IN_PROGRESS = 0, 1, 2


@reply("GetKTVActivitySongInfo", port=11000)
def entries(venue, asked):
    word = asked.get("searchstring") or ""
    works = [{**work, "medals": work["song"] % 9, "room": f"{'ABC'[work['user'] % 3]}{work['user'] % 20 + 1:02}"}
             for work in community(venue).works if work["song"] % 13 == 0 and not work["language"]][:20]
    return sorted((work for work in works if word in work["file"] or word in work["name"]),
                  key=lambda work: -work["flowers"] if asked["activitytype"] == "1" else -work["song"])


@reply("GetSquareSongPhoto", port=3269)
def covers(venue, asked):
    return photos(asked, 6, 100)


@reply("GetKTVGradeSongInfo", port=11000)
@reply("GetKTVActivityGradeSongInfo", port=11000)
def graded(venue, asked):
    songs = [song for song in venue.tables.lists["songs"] if song["scored"] == "1"][:35]
    return [{**song, "singers": f"{song['singer']} {song['singer2']}"} for song in songs]


@reply("GetActivitySignUpInfo", port=11000)
def has_joined(venue, asked):
    return int(venue.state.get(f"joined.{asked['activityid']}", 0))


@reply("SubmitActivitySignUp", port=11000)
def join(venue, asked):
    if has_joined(venue, asked):
        return 2
    venue.state[f"joined.{asked['activityid']}"] = 1
    forget_scores(venue)
    return 1


# ---- Levels

def level(venue):
    return venue.tables.lists["challenge_levels"][int(venue.state["challenge_level"]) - 1]


def forget_scores(venue):
    for name in [name for name in venue.state if name.startswith("score.")]:
        del venue.state[name]


@reply("GetKTVRelatedActivitySongInfo_New", port=11000)
def level_songs(venue, asked=None):
    songs = {song["id"]: song for song in venue.tables.lists["songs"]}
    return [{**songs[id], "score": str(venue.state.get(f"score.{songs[id]['serial']}", -1)), "enough": level(venue)["enough"]}
            for id in level(venue)["songs"].split()]


def verdict(venue):
    best = max(int(song["score"]) for song in level_songs(venue))
    return IN_PROGRESS if best < 0 else PASSED if best >= int(level(venue)["enough"]) else FAILED


@reply("GetKTVRelatedActivityDetailInfo", port=11000)
@reply("GetKtvRelatedActivityStatus", port=11000)
def standing(venue, asked):
    number = venue.state["challenge_level"]
    return [{"cur": number, "level": number, "total": len(venue.tables.lists["challenge_levels"]), "join": has_joined(venue, asked),
             "award": venue.state["challenge_claimed"], "status": verdict(venue), "prize": level(venue)["prize"]}]


@reply("RestartChallengeKTVRelatedActivity", port=11000)
def restart(venue, asked):
    forget_scores(venue)
    return level_songs(venue)


@reply("AccessKTVRelatedActivityNext", port=11000)
def go_on(venue, asked):
    number = int(venue.state["challenge_level"])
    if verdict(venue) != PASSED or number == len(venue.tables.lists["challenge_levels"]):
        return [{"moved": 0}]
    if not int(venue.state["challenge_claimed"]):
        venue.state["challenge_level"] = number + 1
        forget_scores(venue)
    return [{"moved": 1}]


@reply("GetKTVRelatedActivityPrize", port=11000)
def claim(venue, asked):
    if verdict(venue) != PASSED or int(venue.state["challenge_claimed"]):
        return 0
    venue.state["challenge_claimed"] = 1
    return [{"prize": level(venue)["prize"], "id": f"700000000{venue.state['challenge_level']}"}]


@reply("GotArardResult", port=11000)
def handed_out(venue, asked):
    """A prize that the service desk has not taken can be claimed again."""
    venue.state["challenge_claimed"] = int(asked["state"])
    return 0
