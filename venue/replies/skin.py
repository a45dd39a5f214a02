"""What belongs to the room's skin."""
from replies import reply
from tables import to_gbk

LINES = 358


@reply("Get_SkinPhotoFromMem")
def skin_file(venue, asked):
    """A file of the skin; the numbered texts are made of the tables' "texts skin"."""
    name = asked.get("photo_name", "")
    if name.lower() != "infomation.txt":
        return venue.file("skin/" + name)
    texts = venue.tables.texts.get("skin", {})
    return to_gbk("".join(texts.get(number, f"文本{number}") + "\r\n" for number in range(LINES)))
