"""Guests and their accounts."""
from commands import act


@act("bind")
async def bind(guest, box, rest):
    """bind USER [HEAD]: a user of the cloud (u1, u2 ...) scans the room's code; HEAD is the address of his picture"""
    user, _, head = rest.partition(" ")
    guest.venue.tables.lists["bound_users"].append({"id": user, "head": head})
    guest.phone.send(box.address, "76:欢迎光临")
