"""Usage events. Each must be JSON as a whole; a script waits for one as "event song_id=... play_time=..."."""
import json

from replies import reply


@reply("vod_data_report.do")
def event(venue, asked):
    try:
        values = json.loads(asked["body"])
    except ValueError:
        venue.heard("unknown", "", "an event that is no JSON: " + asked["body"])
        return b'{"code": 0}'
    venue.heard("statistics", "", " ".join(["event", *(f"{key}={value}" for key, value in values.items())]))
    return b'{"code": 1}'
