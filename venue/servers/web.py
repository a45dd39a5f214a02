"""The venue's web server (80) and the transfer server (8008), which also relays requests to cloud services."""
import fnmatch
import http
import json
import re
import urllib.parse

from replies import Raw, as_bytes
from servers.base import Server, Unknown, result
from servers.garbling import garble


def page(body, status=200):
    phrase = next((known.phrase for known in http.HTTPStatus if known == status), "Status")
    return f"HTTP/1.1 {status} {phrase}\r\nContent-Length: {len(body)}\r\nConnection: close\r\n\r\n".encode() + body


def values(query):
    return {key.lower(): value for key, value in urllib.parse.parse_qsl(query, keep_blank_values=True)}


class Web(Server):
    refusal = page(b"", 404)

    async def serve(self, reader, writer, peer, port):
        head = (await reader.readuntil(b"\r\n\r\n")).decode("utf-8", "replace")
        method, target, *_ = head.split(" ")
        length = re.search(r"content-length:\s*(\d+)", head, re.I)
        body = await reader.readexactly(int(length[1])) if length else b""
        path, _, query = urllib.parse.unquote_plus(target).partition("?")
        path = re.sub(r"^https?://[^/]*", "", path)
        about = {"body": body.decode("utf-8", "replace"), "@bytes": body, "@box": peer, "@port": port}
        text = f"{method} {path} {query} {about['body']}".strip()
        await self.respond(reader, writer, "web" if port == 80 else "transfer", text,
                           lambda: self.answer(path.strip("/"), values(query), about, text))

    def given(self, way, value, text):
        return page(value.replace("\\r\\n", "\r\n").encode()) if way == "text" else page(b"", int(value))

    def half(self, data):
        return (data.find(b"\r\n\r\n") + 4 + len(data)) // 2

    def garbled(self, data, dice):
        head, gap, body = data.partition(b"\r\n\r\n")
        return head + gap + garble(body, dice)

    async def answer(self, name, asked, about, text):
        if name.lower() == "stb/tranproxy":  # the envelope names the cloud service's own page
            address = urllib.parse.urlsplit(json.loads(about["body"]).get("url", ""))
            path, _, more = address.path.partition("&")  # some services' addresses have no "?"
            name, asked = "cloud" + path, values(more + "&" + address.query)
        tables = self.venue.tables
        known = self.known_as(name.lower(), asked)
        asked.update(about, **{"@path": name})
        table = tables.pages.get(known)
        if known in self.venue.functions and not (table and table.overrules):
            answer = await result(next(iter(self.venue.functions[known].values()))(self.venue, asked))
        elif table and table.json is not None:
            answer = tables.fill(table.json, asked)
        else:
            try:
                answer = self.venue.served(tables.fill(table.file, asked) if table else "web/" + name, text)
            except Unknown:
                raise Unknown(f"unknown page {name} at {about['@port']}: {text}") from None
        if answer is None:
            return self.refusal
        return answer if isinstance(answer, Raw) else page(as_bytes(answer))

    def known_as(self, name, asked):
        """The page's name in tables and replies: with one of the request's values, as it is, or with a "*"."""
        known = [*self.venue.functions, *self.venue.tables.pages]
        own = [*(f"{name}?{key}={value.lower()}" for key, value in asked.items()), name]
        return next((each for each in own if each in known), None) or next(
            (each for each in known if "*" in each and fnmatch.fnmatchcase(name, each)), None)


def servers(venue):
    return {"web": Web(venue, 80), "transfer": Web(venue, 8008, 8764, 8765)}
