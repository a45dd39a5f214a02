"""The service server's advertisement videos: those of the list "advertisements" for the kind of room that is asked."""
import json

from replies import reply


@reply("GetADVideoList", port=11208)
def videos(venue, asked):
    rows = [row for row in venue.tables.lists["advertisements"] if row["room"] == asked["roomtype"]]
    items = [{"nAd_ID": int(row["id"]), "nAdTime": 60000, "nAdVideoNextType": 1,
              "szAdType": "video", "szAdUrl": row["file"]} for row in rows]
    return json.dumps({"code": 200, "msg": "", "total": len(items), "list": items}).encode()
