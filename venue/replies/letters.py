"""Which letters lead on to songs: bit n stands for the key with the code 65 + n."""
from replies import reply

SIGNS = "0123456789+()*&./:;<=>?@"  # how codes past Z travel


def key(letter):
    return SIGNS.index(letter) + 26 if letter in SIGNS else ord(letter) - 65


def letters(venue, asked, request, counts=lambda song: True):
    typed = asked.get("sound_sequence", "NULL")
    typed = "" if typed == "NULL" else typed
    asked = {"media_ss": typed, **asked, "mediatypeid": asked.get("typeid", "0")}
    songs = venue.tables.select(venue.tables.requests[request.lower()], asked)
    following = {song["letters"][len(typed)] for song in songs if len(song["letters"]) > len(typed) and counts(song)}
    return [{"letters": sum(1 << key(letter) for letter in following)}]


@reply("Lookup_CanSelectLetter_WINPHONE")
@reply("Lookup_CanSelectLetterMark")
def of_songs(venue, asked):
    return letters(venue, asked, "New3DSearchFullNameSongs")


@reply("Lookup_Score_CanSelectLetter_WINPHONE")
def of_scored(venue, asked):
    return letters(venue, asked, "GetScoreSong", lambda song: song["scored"] == "1")


@reply("NewCanSelectLetter_NewMediaType")
def of_theme(venue, asked):
    return letters(venue, asked, "GetFullNameNewMediaTypeMediaInfo")


@reply("CanSelectLetter_NewCustomSong")
def of_module(venue, asked):
    return letters(venue, asked, "GetFullNameNewCustomSong")
