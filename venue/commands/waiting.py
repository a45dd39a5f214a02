"""Waiting for what the boxes say to the log, the servers and the phone."""
import asyncio

from commands import ScriptFault, act, command


@command("wait")
async def wait(guest, box, seconds):
    """wait SECONDS"""
    await asyncio.sleep(float(seconds))


@act("pass")
async def let_pass(guest, box, seconds):
    """pass SECONDS: nobody touches the panel for so long, which takes no time"""
    await box.ask(f"pass {seconds}", 1)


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


async def expect_nothing(guest, kind, rest, complaint):
    text, seconds = rest.rsplit(None, 1)
    index = await guest.next_line(kind, text, guest.named, guest.seen.get((kind, guest.named), 0), float(seconds))
    if index is not None:
        raise ScriptFault(complaint + " ".join(guest.lines[kind][index][1].split())[:300])


@command("unheard")
async def unheard(guest, box, rest):
    """unheard TEXT SECONDS: no server has been asked it since the last `heard`, nor is for so long"""
    await expect_nothing(guest, "heard", rest, "it was asked: ")


@command("unnoticed")
async def unnoticed(guest, box, rest):
    """unnoticed TEXT SECONDS: the phone has received none since the last `notice`, nor does for so long"""
    await expect_nothing(guest, "notice", rest, "it has got: ")
