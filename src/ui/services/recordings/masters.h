// The masters of the community: singers whose works others listen to.
#pragma once

namespace ktv {

// gnMasterType, which is also the server's UserType
enum MasterList : int { kMastersFound = 0, kMastersEverywhere = 1, kMastersHere = 2 };

}  // namespace ktv
