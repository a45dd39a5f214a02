"""Ordered reports are answered with a text."""
from replies import reply


@reply("OrderRoomReport", port=8899)
@reply("OrderBarGirlReport", port=8899)
def order_report(venue, asked):
    return "报告已提交".encode("gbk")
