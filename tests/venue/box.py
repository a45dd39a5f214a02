#!/usr/bin/python3
"""Stands in for the program where the house around it is tested: it logs what reaches it and shows one colour."""
import os
import socket
import struct
import threading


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
            peer.sendall(b"\x30\x20\x10\xff" * (int(numbers[1]) * int(numbers[2])))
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


def follow(device):
    with open(device, "rb", buffering=0) as events:
        while event := events.read(24):
            log("event %d %d %d" % struct.unpack("<16xHHi", event))


def link():
    server = socket.create_connection(("10.10.1.1", 99))
    server.sendall(b"SETUP * KTV/1.0\r\nCSeq:101\r\n\r\n")
    while data := server.recv(4096):
        log("link " + data.decode())


for work in (show, obey, link, lambda: follow("/dev/event0")):
    threading.Thread(target=work, daemon=True).start()
for setting in open("/etc/network", encoding="gbk"):
    log("setting " + setting)
log("已启动")
follow("/dev/event2")
