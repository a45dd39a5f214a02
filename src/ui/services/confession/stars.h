// The stars' pictures in the left square of the confession's home page: one grows from its middle while the
// one before it slides out. Message thread.
#pragma once

#include <string>
#include <vector>

namespace ktv {

void StartStars(std::vector<std::string> paths);  // does nothing while they wander
void StopStars();                                 // the square is empty then; waits for no server
void PutStars();                                  // into the frame that is being drawn, on any thread

}  // namespace ktv
