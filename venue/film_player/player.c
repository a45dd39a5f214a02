// The stand-in partner's player library: commands and film data come from venue/servers/film_partner.py.
// The box asks for commands on one thread and for data on another.

#include <arpa/inet.h>
#include <errno.h>
#include <stdatomic.h>
#include <stdint.h>
#include <time.h>
#include <unistd.h>

// Fetches commands and film data from a server, over one connection each. appmain has to run
// first, as it sets the address for both. The command side gives each start a new number in
// `film`; the data side compares it with the number it last opened and reconnects when they
// differ. Neither waits for bytes to arrive: kNothing means that there are none yet.
struct Start {
  char box[52], server[18];
  uint16_t port;
};
struct Block {
  uint8_t data[65424];
  int32_t length, hasEnded;
};
enum { kNothing = -1, kPlay = 3, kStop = 4 };

static struct sockaddr_in server = {.sin_family = AF_INET};
static atomic_int film;  // a new number for each start; 0: stopped

static int Connect(char purpose) {
  const int line = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  if (connect(line, (struct sockaddr*)&server, sizeof server) == 0 && send(line, &purpose, 1, MSG_NOSIGNAL) == 1)
    return line;
  close(line);
  return -1;
}

int appmain(struct Start start) {
  server.sin_port = htons(start.port);
  return inet_pton(AF_INET, start.server, &server.sin_addr) == 1 ? 0 : -1;
}

int PlayerSetTimeFlag(int seconds, int state) { return 0; }

int PlaygetfromNet_cmd(int* command, void* parameters, int wait) {
  static int line = -1, starts;
  static time_t tried;
  // At most one attempt a second while there is no connection.
  if (line < 0 && tried != time(NULL)) {
    tried = time(NULL);
    line = Connect('C');
  }
  if (line < 0) return kNothing;
  char letter;
  const ssize_t got = recv(line, &letter, 1, MSG_DONTWAIT);
  if (got == 0 || (got < 0 && errno != EAGAIN)) {
    close(line);
    line = -1;
  }
  if (got != 1) return kNothing;
  // 'R' leaves the number alone, so the film goes on. After a stop the count continues, 1, 0, 2,
  // so the data side notices a new film even if it missed the 0.
  if (letter != 'R') film = letter == 'P' ? ++starts : 0;
  *command = letter == 'S' ? kStop : kPlay;
  return 0;
}

int PlaygetfromNet_data(struct Block* block, int wait) {
  static int line = -1, opened;
  // Read once, since the other thread may change it between the comparison and the storing.
  const int wanted = film;
  if (wanted != opened) {
    if (line >= 0) close(line);
    line = wanted ? Connect('D') : -1;
    opened = wanted;
  }
  if (line < 0) return kNothing;
  const ssize_t got = recv(line, block->data, sizeof block->data, MSG_DONTWAIT);
  if (got < 0 && errno == EAGAIN) return kNothing;
  block->length = got > 0 ? (int32_t)got : 0;
  block->hasEnded = got <= 0;
  return 0;
}
