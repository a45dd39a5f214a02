// The steps of the room's scoring switch, for the playback bar and the pages that have one too.
#pragma once

namespace ktv {

// The song that plays begins again when it can be scored. `tellsTv`: the TV says that scoring is on. False:
// it was on already, or the room records, which a message box tells.
bool SwitchScoringOn(bool tellsTv);
bool SwitchScoringOff();  // waits for the scorer; false: it was off already
void ResetScoring();      // to the venue's setting, with which each party begins

}  // namespace ktv
