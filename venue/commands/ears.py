"""What the guest hears from the room's speakers."""
import array
import cmath
import wave

from commands import RATE, command, until


async def listen(box, seconds):
    return await box.ask(f"sound {seconds}", int(float(seconds) * RATE) * 4)


async def left_channel(box, seconds):
    return array.array("h", await listen(box, seconds))[::2]


@command("tone")
async def tone(guest, box, pitch):
    """tone HZ: the speakers sound at this pitch, louder than at any other"""
    async def sounds():
        samples = await left_channel(box, 0.1)
        strength = {hertz: abs(sum(value * cmath.exp(-2j * cmath.pi * hertz * n / RATE)
                                   for n, value in enumerate(samples))) / len(samples)
                    for hertz in (220, 440, 880, int(pitch))}
        return max(strength, key=strength.get) == int(pitch) and strength[int(pitch)] > 200
    await until(sounds, f"tone of {pitch} Hz", longest_pause=0)


@command("silence")
async def silence(guest, box, seconds):
    """silence SECONDS: they are silent for so long"""
    async def is_silent():
        return max(map(abs, await left_channel(box, seconds))) < 50
    await until(is_silent, "silence", longest_pause=0)


@command("sound")
async def sound(guest, box, rest):
    """sound FILE SECONDS: keeps what the speakers get, as WAV"""
    file, seconds = rest.rsplit(None, 1)
    with wave.open(file, "wb") as output:
        output.setparams((2, 2, RATE, 0, "NONE", ""))
        output.writeframes(await listen(box, seconds))
