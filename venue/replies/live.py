"""The list of live sport, and the code with which friends watch the room."""
import time

from replies import reply
from replies.codes import bmp

NEWS = ("{home}本轮坐镇主场迎战{away}。主队最近五场比赛取得三胜一平一负，进攻端状态正佳；客队客场作战一向稳健，"
        "主力前锋伤愈复出，有望首发登场。双方过去十次交手各胜四场，本场胜负将直接影响积分榜的排名。")


def match(row):
    begins = int(time.time()) + 60 * int(row["begins"])
    return {"live_id": int(row["id"]), "live_name": "{home} 对 {away}".format(**row), "live_state": 1, "live_type": 1,
            "live_desc": "{league}焦点战，{home}主场迎战{away}".format(**row), "live_information": NEWS.format(**row),
            "live_intime": time.strftime("%Y-%m-%d"), "live_subname": row["league"], "live_stime": str(begins),
            "live_pic": [f"scene{n + 1}.png" for n in range(int(row["pictures"]))],
            "live_url": row["stream"] and f"rtsp://10.10.1.1/{row['stream']}",
            "live_data": {"live_day": f"周六{int(row['id']):03}", "live_match": row["league"],
                          "live_time": time.strftime("%H:%M", time.localtime(begins)), "live_team": "{home},{away}".format(**row),
                          "live_ball": "0, -1", "live_win": "1.85, 3.60", "live_equal": "3.20, 3.45", "live_loss": "4.10, 1.78"}}


@reply("SportEventLive/data.json")
def matches(venue, asked):
    rows = venue.tables.lists["matches"]
    if not rows:
        return {"code": 404, "msg": "今日没有赛事"}
    return {"code": 200, "msg": "ok", "total": len(rows), "list": [match(row) for row in rows]}


@reply("GetStbRtmpShareQrCode", port=11210)
def share_code(venue, asked):
    return bmp("http://live.test/room20", int(asked["width"]))
