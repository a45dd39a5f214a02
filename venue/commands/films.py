"""A guest's phone pays for a film."""
import json

from commands import ScriptFault, command


@command("payfilm")
async def payfilm(guest, box, number):
    """payfilm [ORDER]: pays that film order, or the last one; the venue tells the box"""
    state = guest.venue.state
    name = "film_order." + number if number else next((n for n in reversed(state) if n.startswith("film_order.")), "")
    if state.get(name) != "open":
        raise ScriptFault("no such film order is open")
    state[name] = "paid"
    await guest.command("venue PAYSUCCESS " + json.dumps({"OrderNo": name.partition(".")[2]}), box)
