"""Which songs stand in which chart, and in what order."""
from replies import reply

LONGEST = 50
CHARTS = {"1": lambda song: song["scored"] == "1", "2": lambda song: song["new"] == "1", "3": lambda song: song["singer2"],
          "4": lambda song: song["language"] == "5"}


@reply("GetNewRankTypeMedias")
@reply("GetSelectedTemplateNewRankTypeMedias")
def chart(venue, asked):
    belongs = CHARTS.get(asked["moduletypeid"], lambda song: False)
    return [song for song in venue.tables.lists["songs"] if song["advertisement"] != "1" and belongs(song)][:LONGEST]
