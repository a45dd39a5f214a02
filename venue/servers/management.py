"""A partner's venue management: it knows what guests can call for. Some venues use one beside their own server."""
from servers.base import Server
from tables import from_gbk, to_gbk


class Management(Server):
    ports = (8799,)
    services = (("11", "加冰块", "", "0", "免费"), ("12", "纸巾", "", "1", "按包"), ("13", "打扫", "", "0", ""))

    async def serve(self, reader, writer, peer, port):
        length = int(await reader.readexactly(6))
        frame = await reader.readexactly(length - 6)
        operation, *fields = from_gbk(frame[2:-1]).split("\r\n")
        await self.respond(reader, writer, "management", f"management {operation}: {' '.join(fields)}",
                           lambda: self.answer(operation))

    def answer(self, operation):
        answer = ["0", ""]
        if operation == "116":
            answer += ["", "", str(len(self.services))]
            for service in self.services:
                answer += [*service, "", "", ""]
        if operation == "117":
            answer[1] = "已通知服务员"
        body = to_gbk("\r\n" + "\r\n".join([operation, *answer]) + "\r\n")
        return b"%06d" % (len(body) + 7) + body + b"*"  # in the check byte's place: the closing field


def servers(venue):
    return {"management": Management(venue)}
