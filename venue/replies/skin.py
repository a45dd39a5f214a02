"""What belongs to the room's skin."""
from replies import reply
from tables import to_gbk

LINES = 358
HEAD = 8  # before the length of a hotspot file's background


@reply("Get_SkinPhotoFromMem")
def skin_file(venue, asked):
    """A file of the skin; the numbered texts are made of the tables' "texts skin"."""
    name = asked.get("photo_name", "")
    if name.lower() != "infomation.txt":
        return venue.file("skin/" + name)
    texts = venue.tables.texts.get("skin", {})
    return to_gbk("".join(texts.get(number, f"文本{number}") + "\r\n" for number in range(LINES)))


@reply("Get_SkinPhotoFromMemWithoutBackground")
def bare_skin_file(venue, asked):
    """A hotspot file for a window that stands on the shared background."""
    data = skin_file(venue, asked)
    if not data or not data.startswith(b"RDIBdata"):
        return data
    length = int.from_bytes(data[HEAD:HEAD + 4], "little")
    return data[:HEAD] + bytes(4) + data[HEAD + 4 + length:]
