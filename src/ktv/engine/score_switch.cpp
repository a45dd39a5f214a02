/*
 * Asks the venue's server by the playing song's serial number whether the data for scoring it
 * exists; a missing song, a short serial or a failed query gives 0.
 */
#include "ktv/engine/score_switch.h"

#include <cstdlib>
#include <string>

#include "device/command_line.h"
#include "device/event.h"
#include "device/log.h"
#include "ktv/net/query.h"
#include "ktv/queue/song_list.h"

namespace ktv {

SharedInt nScoreDrawBgExit{1};
EventObject* gScoreSwitchEvent = CreateEvent();
SharedInt gScoringRests{0};

int KRTryGetJsonAndTxt() {
  constexpr char kSource[] = "test/ViewScore";
  constexpr size_t kShortestSerial = 7;
  const uint32_t id = GetPalyingSongMediaID();
  if (id == 0) {
    KRDebugFunction(kSource, __LINE__, "error!  record mediaID ==0 \n");
    return 0;
  }
  std::string serial;
  GetMediaSerialNoBYMediaID(id, serial);
  if (serial.size() < kShortestSerial) {
    KRDebugFunction(kSource, __LINE__, "error! NUM < 7");
    return 0;
  }
  // Leading zeros drop out here: "0012345" asks for 12345. A serial that does not begin with a
  // number gives 0 and is not asked for.
  const int number = atoi(serial.c_str());
  if (number == 0) return 0;
  if (QueryStatus(Ask::kVenue, CommandText("Lookup_Mp3_JsonAndTxt Mp3_ID %d\r\n\r\n", number)).value > 0)
    return 1;
  KRDebugFunction(kSource, __LINE__, "ERROR: Lookup faile");
  return 0;
}

}  // namespace ktv
