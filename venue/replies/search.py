"""What a guest may mean by the beginning of a text: names of songs and singers."""
from replies import reply


@reply("GetHintFromJava")
def hints(venue, asked):
    text = asked.get("searchword", "")
    names = [row["name"] for table in ("songs", "actors") for row in venue.tables.lists[table]]
    found = sorted({name for name in names if text.lower() in name.lower()}, key=lambda name: (name.lower().index(text.lower()), name))
    return [{"text": name} for name in found[:30]] if text else 0
