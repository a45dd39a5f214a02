"""The venue's web server (80) and the transfer server (8008), which also relays requests to cloud services."""
import json
import re
import urllib.parse

from servers.base import Server
from tables import fill


class Web(Server):
    async def serve(self, reader, writer, peer, port):
        head = (await reader.readuntil(b"\r\n\r\n")).decode("utf-8", "replace")
        method, target, *_ = head.split(" ")
        length = re.search(r"content-length:\s*(\d+)", head, re.I)
        body = await reader.readexactly(int(length[1])) if length else b""
        path, _, query = urllib.parse.unquote_plus(target).partition("?")
        path = re.sub(r"^https?://[^/]*", "", path)
        text = body.decode("utf-8", "replace")
        self.venue.heard("web" if port == 80 else "transfer", peer, f"{method} {path} {query} {text}".strip())
        answer = self.answer(path, query, text)
        if answer is None:
            self.venue.heard("unknown", peer, f"no page at {port}: {path} {text}")
            writer.write(b"HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\nConnection: close\r\n\r\n")
        else:
            writer.write(b"HTTP/1.1 200 OK\r\nContent-Length: %d\r\nConnection: close\r\n\r\n" % len(answer) + answer)
        await writer.drain()

    def answer(self, path, query, body):
        name = path.strip("/")
        asked = dict(urllib.parse.parse_qsl(query, keep_blank_values=True))
        if name.lower() == "stb/tranproxy":  # the envelope names the cloud service's own page
            try:
                address = urllib.parse.urlsplit(json.loads(body).get("url", ""))
            except (ValueError, AttributeError):
                return None
            name = "cloud" + address.path
            asked = dict(urllib.parse.parse_qsl(address.query, keep_blank_values=True))
        page = self.venue.tables.pages.get(name.lower())
        asked = {key.lower(): value for key, value in asked.items()}
        asked["body"] = body
        if name.lower() in self.venue.functions:
            return self.venue.functions[name.lower()][2](self.venue, asked)
        if page and page.json is not None:
            return fill(page.json, asked).encode()
        return self.venue.file(fill(page.file, asked) if page and page.file else "web/" + name)


def servers(venue):
    return {"web": Web(venue, 80), "transfer": Web(venue, 8008, 8764, 8765)}
