"""The business server's settings and cards: tables/business_settings.txt, tables/cards.txt."""
from replies import reply


@reply("GetSystemSettingInfoForType", port=8899)
def setting(venue, asked):
    name = asked.get("typename")
    rows = [row for row in venue.tables.lists["business_settings"] if row["name"] == name]
    if name == "version":
        return rows
    return int(rows[0]["value"]) if rows else 0


@reply("Get_CardType", port=8899)
def card_kind(venue, asked):
    card = asked.get("card_id", "").lstrip("0")  # a reader fills a number with zeros
    return next((int(row["kind"]) for row in venue.tables.lists["cards"] if row["number"] == card), 0)
