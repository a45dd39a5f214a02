#include <signal.h>
#include <unistd.h>

#include "app/startup.h"

int main() {
  for (int number : {SIGTERM, SIGINT}) signal(number, [](int) { ktv::StopBox(); });
  int result = ktv::RunBox();
  // Threads of the venue's links may still wait for a server: nothing of theirs is worth waiting for.
  _exit(result);
}
