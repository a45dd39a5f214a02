// The scores on the TV.
#pragma once

#include <optional>

namespace ktv {

// The score so far, and for a moment that of the sentence that has just ended.
void ShowRunningScore(int total, std::optional<int> sentence);
void HideRunningScore();

// The song's result, for some seconds; a thread of its own shows it while the next song begins.
void ShowScoreResult(int total);

void StartScoreNotes();  // threads: scoring was switched on or off, the cloud's ranking

}  // namespace ktv
