"""Rides that the room orders."""
from replies import reply


def take(venue, orders, line, answer):
    venue.tables.lists[orders].insert(0, {"time": "21:30", "highlighted": "[等待接单]", "text": line, "more": ""})
    return [{"text": answer, "code": "http://10.10.1.1/offers/ride.png"}]


@reply("SubmitRoomTakingTaxi", port=11210)
def taxi(venue, asked):
    return take(venue, "taxi_orders", f"前往{asked.get('end', '')}", "已为您呼叫出租车，扫码查看进度。请留意您的手机！")


@reply("SubmitRoomGetDriver", port=11210)
def drivers(venue, asked):
    return take(venue, "driver_orders", f"{asked.get('count', '')}位司机", "已为您呼叫代驾司机。请留意您的手机！")
