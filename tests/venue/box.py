#!/usr/bin/python3
"""Stands in for the program where the house around it is tested: it logs what reaches it, shows a few
texts and a code, and asks the venue what a phone says after "ask:"."""
import contextlib
import os
import socket
import struct
import threading

import qrcode
from PIL import Image, ImageDraw, ImageFont

FONT = "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc"
touches = 0


def picture():
    image = Image.new("RGB", (1280, 720), "#102030")
    ImageDraw.Draw(image).text((400, 300), f"点了 {touches} 次", font=ImageFont.truetype(FONT, 24), anchor="mm")
    image.paste(qrcode.make("http://pay.test/A17", box_size=5).convert("RGB"), (900, 100))
    return image


def log(text):
    with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as line:
        line.setsockopt(socket.SOL_SOCKET, socket.SO_BROADCAST, 1)
        line.sendto(text.encode("gbk"), ("10.255.255.255", 6001))


def show():
    server = socket.socket(socket.AF_UNIX)
    server.bind(os.environ["KTV_REMOTE"])
    server.listen()
    while True:
        peer, _ = server.accept()
        word, *numbers = peer.makefile().readline().split()
        if word == "picture":
            peer.sendall(picture().resize((int(numbers[1]), int(numbers[2]))).tobytes("raw", "BGRX"))
        elif word in ("rest", "pass", "windows"):
            peer.sendall(b"\1")
        else:
            peer.sendall(struct.pack("<hh", 100, -100) * int(float(numbers[0]) * 48000))
        peer.close()


def obey():
    commands = socket.socket(socket.AF_INET, socket.SOCK_DGRAM)
    commands.bind(("", 2008))
    while True:
        data, peer = commands.recvfrom(8192)
        log("command " + data.rstrip(b"\0").decode("gbk"))
        commands.sendto(b"STBCMD: 5: " + data, peer)
        if data.startswith(b"ask:"):
            with socket.create_connection(("10.10.1.1", 8899)) as server:
                server.sendall(data[4:-1] + b"\r\n\r\n")
                log("answer " + (server.recv(100).hex() or "none"))


def echo(device):
    line = os.open(device, os.O_RDWR | os.O_NOCTTY)
    with contextlib.suppress(OSError):  # the house hangs up at its end
        while data := os.read(line, 100):
            log(f"{device} {data}")
            os.write(line, data[::-1])


def follow(device):
    global touches
    with open(device, "rb", buffering=0) as events:
        while event := events.read(24):
            touches += struct.unpack("<16xHHi", event) == (1, 330, 0)
            log("event %d %d %d" % struct.unpack("<16xHHi", event))


def link():
    server = socket.create_connection(("10.10.1.1", 99))
    server.sendall(b"SETUP * KTV/1.0\r\nCSeq:101\r\n\r\n")
    while data := server.recv(4096):
        log("link " + data.decode())


for work in (show, obey, link, lambda: follow("/dev/event0"), lambda: echo("/dev/ttyAMA0"), lambda: echo("/dev/ttyAMA3")):
    threading.Thread(target=work, daemon=True).start()
for setting in open("/etc/network", encoding="gbk"):
    log("setting " + setting)
log("已启动")
follow("/dev/event2")
