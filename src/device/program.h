// Other programs, started without a shell: no argument can become a command.
#pragma once

#include <string>
#include <vector>

namespace ktv {

// Runs arguments[0], found on PATH, and waits for its end: its exit status, -1 when it could not run.
int RunProgram(const std::vector<std::string>& arguments);

}  // namespace ktv
