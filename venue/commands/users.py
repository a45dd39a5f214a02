"""Guests and their accounts."""
import re

from commands import ScriptFault, act


@act("bind")
async def bind(guest, box, rest):
    """bind USER [HEAD]: a user of the cloud (u1, u2 ...) scans the room's code; HEAD is the address of his picture"""
    user, _, head = rest.partition(" ")
    if not re.fullmatch(r"u\d+", user):
        raise ScriptFault("the users are u1, u2 ...")
    guest.venue.tables.lists["bound_users"].append({"id": user, "head": head})
    guest.phone.send(box.address, "76:欢迎光临")
