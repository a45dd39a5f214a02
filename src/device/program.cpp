#include "device/program.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace ktv {

int RunProgram(const std::vector<std::string>& arguments) {
  std::vector<char*> words;
  for (const std::string& argument : arguments) words.push_back(const_cast<char*>(argument.c_str()));
  words.push_back(nullptr);
  pid_t child = 0;
  if (words.size() < 2 || posix_spawnp(&child, words[0], nullptr, nullptr, words.data(), environ) != 0)
    return -1;
  int status = 0;
  if (waitpid(child, &status, 0) != child || !WIFEXITED(status)) return -1;
  return WEXITSTATUS(status);
}

}  // namespace ktv
