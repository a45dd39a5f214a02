"""The download server fetches what has been ordered."""
from replies import reply


@reply("SendMediaDownLoad", port=21454)
def order(venue, asked):
    venue.state["ordered." + asked["serialno"]] = 1
    return 1


@reply("GetMediaDownLoadInfo", port=21454)
def progress(venue, asked):
    return [{"percent": venue.state["downloaded"] if "ordered." + asked["serialno"] in venue.state else 0}]
