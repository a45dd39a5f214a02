"""Answers that no table can give: a function for each request or page, found by its name.

    @reply("GetSomething", port=8899)
    def something(venue, asked):
        return 1

A function, which may be async, gets the venue and what was asked: {key in lower case: text}, and
    ""  all behind a request's name     "body", "@path"  of a page     "@bytes"  as it came     "@box", "@port"
It returns a count, a list of rows for the layout that the request's table names, the count of a whole list and some of
its rows, or content: bytes, a text (sent as UTF-8) or a dict (as JSON). Raw(bytes) goes out without count or head.
For a page None is "404".
"""
import importlib
import json
import pkgutil

FUNCTIONS = {}  # name: {port: function}; without a port it answers at those of the request's table, or at 3233


class Raw(bytes):
    pass


def as_bytes(content):
    if isinstance(content, (dict, list)):
        content = json.dumps(content, ensure_ascii=False)
    return content.encode() if isinstance(content, str) else content


def reply(name, port=None):
    def keep(function):
        for each in port if isinstance(port, tuple) else (port,):
            other = FUNCTIONS.setdefault(name.lower().strip("/"), {}).setdefault(each, function)
            if other is not function:
                raise SystemExit(f"{name} is answered by {other.__module__} and by {function.__module__}")
        return function
    return keep


def load():
    for module in pkgutil.iter_modules(__path__):
        importlib.import_module(f"{__name__}.{module.name}")
    return FUNCTIONS
