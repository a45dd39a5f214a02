"""Waiting for what the boxes say to the log, the servers and the phone."""
import asyncio

from commands import ScriptFault, command


@command("wait")
async def wait(guest, box, seconds):
    """wait SECONDS"""
    await asyncio.sleep(float(seconds))


@command("log")
async def log(guest, box, text):
    """log TEXT: a debug log line holds it"""
    return await guest.expect("log", text, guest.named)


@command("notice")
async def notice(guest, box, text):
    """notice TEXT: the phone has received something that holds it"""
    return await guest.expect("notice", text, guest.named)


@command("heard")
async def heard(guest, box, text):
    """heard TEXT: a server has been asked something that holds it"""
    return await guest.expect("heard", text, guest.named)


@command("unheard")
async def unheard(guest, box, rest):
    """unheard TEXT SECONDS: no server has been asked it since the last `heard`, nor is for so long"""
    text, seconds = rest.rsplit(None, 1)
    index = await guest.next_line("heard", text, guest.named, guest.seen.get(("heard", guest.named), 0), float(seconds))
    if index is not None:
        raise ScriptFault("it was asked: " + " ".join(guest.lines["heard"][index][1].split())[:300])
