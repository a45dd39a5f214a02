// How the pages of the scores switch scoring on.
#pragma once

namespace ktv {

// False: it can't be now, and a message box tells why. `tellsTv`: as for SwitchScoringOn.
bool SwitchScoringOnFromPage(bool tellsTv);

}  // namespace ktv
