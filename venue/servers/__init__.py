"""The servers that stand around a box, played by one program. Each can be stopped and started by its name.

Every module here that has a function servers(venue) gives some: {name: server}. Everything that reaches one of them is
told to Venue.heard, so that a script can wait for it.
"""
import asyncio
import fnmatch
import importlib
import mmap
import pathlib
import pkgutil
import re
import time

import replies
from servers.base import Unknown
from tables import Tables

HERE = pathlib.Path(__file__).resolve().parents[1]


class Venue:
    def __init__(self, address, content, extra=()):
        self.address = address
        for folder in extra:
            if not folder.is_dir():
                raise SystemExit(f"{folder} is no folder")
        self.tables = Tables([HERE / "tables", *[folder / "tables" for folder in extra]])
        self.state = self.tables.state
        now = time.localtime()
        self.state.setdefault("today", f"{now.tm_year}-{now.tm_mon}-{now.tm_mday} - 星期{'一二三四五六日'[now.tm_wday]}")
        self.mishaps = []
        self.functions = replies.load()
        self.folders = [*extra, HERE / "files", content]
        self.content = content
        self.listeners = []
        self.servers = {}
        self.switching = asyncio.Lock()
        for found in pkgutil.iter_modules(__path__):
            module = importlib.import_module(f"{__name__}.{found.name}")
            if hasattr(module, "servers"):
                self.servers.update(module.servers(self))

    def heard(self, server, peer, text):
        for listener in self.listeners:
            listener(server, peer, text)

    def path(self, name):
        """A served file by its path below a folder of --tables, venue/files or the made content; None when there is none."""
        parts = plain_path(name).split("/")
        if ".." in parts:
            return None
        return next(filter(None, (find(folder, parts) for folder in self.folders)), None)

    def file(self, name):
        """Its bytes."""
        path = self.path(name)
        return path.read_bytes() if path else None

    def mapped(self, name):
        """Its bytes, which nobody copies: a font is large."""
        path = self.path(name)
        if not path or path.stat().st_size == 0:
            return path and b""
        with path.open("rb") as file:
            return mmap.mmap(file.fileno(), 0, access=mmap.ACCESS_READ)

    def served(self, name, asked):
        """A file's bytes for the request `asked`; None for one that the tables call absent."""
        content = self.mapped(name)
        if content is None and not self.is_absent(name):
            raise Unknown(f"no file {plain_path(name)} for {asked}")
        return content

    def is_absent(self, name):
        return any(fnmatch.fnmatchcase(plain_path(name).lower(), pattern) for pattern in self.tables.absent)

    def mishap(self, text):
        """What a script has last said about such a request, if anything."""
        found = next((mishap for mishap in reversed(self.mishaps) if mishap.text in text), None)
        if found and found.once:
            self.mishaps.remove(found)
        return found

    async def start(self, names=()):
        names = names or [name for name, server in self.servers.items() if getattr(server, "from_the_start", True)]
        await self.switch([self.servers[name].start for name in names])

    async def stop(self, names=()):
        await self.switch([self.servers[name].stop for name in names or self.servers])

    async def switch(self, steps):
        """One after the other, whoever asks, and to the end, also when he gives up: no server is left half started."""
        async def take():
            async with self.switching:
                for step in steps:
                    await step()
        await asyncio.shield(take())


def plain_path(name):
    """Without a drive letter, with single slashes."""
    name = re.sub(r"^(disk/)?[A-Za-z]:", r"\1", name.replace("\\", "/"))
    return "/".join(part for part in name.split("/") if part not in ("", "."))


def find(folder, parts):
    """The venue's disks do not tell large letters from small ones."""
    for part in parts:
        if not folder.is_dir():
            return None
        if not (folder / part).exists():
            part = next((entry.name for entry in folder.iterdir() if entry.name.lower() == part.lower()), part)
        folder = folder / part
    return folder if folder.is_file() else None
