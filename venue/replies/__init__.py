"""Answers that no table can give: a function for each request, found by its name.

    @reply("GetSomething", port=8899)
    def something(venue, asked):
        return 1

A function gets the venue and what was asked ({key in lower case: text}) and returns a count, the bytes of a file,
a list of rows for the layout that the request's table names, or the count of a whole list and some of its rows.
"""
import importlib
import pkgutil

FUNCTIONS = {}


def reply(name, port=None):
    def keep(function):
        FUNCTIONS[name.lower()] = (name, port, function)
        return function
    return keep


def load():
    for module in pkgutil.iter_modules(__path__):
        importlib.import_module(f"{__name__}.{module.name}")
    return FUNCTIONS
