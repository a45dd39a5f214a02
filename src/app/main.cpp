#include <malloc.h>
#include <signal.h>
#include <unistd.h>

#include "app/startup.h"

int main() {
  // One heap for all threads: in heaps of their own each would keep the room of the largest pictures it has
  // had.
  mallopt(M_ARENA_MAX, 1);
  // Pictures have pages of their own, which the system gets back with each. Left alone, this limit rises to the
  // largest one that ever went, and then they leave holes in the heap.
  mallopt(M_MMAP_THRESHOLD, 128 << 10);
  for (int number : {SIGTERM, SIGINT}) signal(number, [](int) { ktv::StopBox(); });
  int result = ktv::RunBox();
  // Threads of the venue's links may still wait for a server: nothing of theirs is worth waiting for.
  _exit(result);
}
