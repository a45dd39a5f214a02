// The panel and the TV as two windows of a desktop. Everything of SDL's video side happens on this one
// thread.
#include <SDL2/SDL.h>
#include <signal.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <thread>
#include <utility>

#include "platform/input_pipes.h"
#include "platform/internal.h"
#include "platform/screens.h"

namespace ktv {
namespace {

constexpr const char* kTitles[kOutputs] = {"Panel", "TV"};
constexpr int kTitleBar = 40;   // the most that a desktop puts above a window
constexpr int kStep = 48;       // from one box's window to the next
constexpr int64_t kMouse = -1;  // the mouse as a finger
constexpr long kFrameNanoseconds = 1'000'000'000 / 60;
constexpr long kUnseenNanoseconds = 200'000'000;  // between two looks for input, where nothing is drawn

// Several boxes may share the desktop: KTV_WINDOWS="NUMBER COUNT NAME", the number from 0.
struct Box {
  int number = 0, count = 1;
  char name[32] = "";
};
Box ThisBox() {
  Box box;
  if (const char* told = getenv("KTV_WINDOWS")) sscanf(told, "%d %d %31s", &box.number, &box.count, box.name);
  return box;
}

// The panel at the lower left; the TV full size on a second monitor, else small at the upper right. Of
// several boxes each one's title can be seen: the panels lie in steps, the TVs below one another.
SDL_Rect PlaceOf(int output, const Box& box) {
  SDL_Rect room = {0, 0, kScreenWidth, kScreenHeight};
  SDL_GetDisplayUsableBounds(0, &room);
  const int step = kStep * box.number;
  if (output == kPanel) {
    const int lowest = room.y + room.h - kScreenHeight - kTitleBar;
    return {room.x + step, std::max(room.y, lowest - kStep * (box.count - 1) + step), kScreenWidth,
            kScreenHeight};
  }
  SDL_Rect second;
  if (SDL_GetNumVideoDisplays() > 1 && SDL_GetDisplayUsableBounds(1, &second) == 0) {
    return {second.x + std::max(0, (second.w - kScreenWidth) / 2) + step,
            second.y + std::max(0, (second.h - kScreenHeight) / 2) + step, kScreenWidth, kScreenHeight};
  }
  const int width = kScreenWidth / 2, height = kScreenHeight / 2;
  const int free = std::max(0, room.h - height - kTitleBar);
  const int below = std::min(height + kTitleBar, free / std::max(1, box.count - 1)) * box.number;
  return {room.x + room.w - width, room.y + below, width, height};
}

struct Screen {
  SDL_Window* window = nullptr;
  SDL_Renderer* renderer = nullptr;
  SDL_Texture* texture = nullptr;
  SurfaceRef picture, shown;
  bool stale = true;  // the window wants to be drawn, even if its picture stays the same

  bool Open(int output, bool seen) {
    const Box box = ThisBox();
    const SDL_Rect place = PlaceOf(output, box);
    const std::string title =
        *box.name ? std::string(kTitles[output]) + " (" + box.name + ")" : kTitles[output];
    window = SDL_CreateWindow(title.c_str(), place.x, place.y, place.w, place.h, SDL_WINDOW_RESIZABLE);
    if (!seen) return window;
    renderer = window ? SDL_CreateRenderer(window, -1, 0) : nullptr;
    if (!renderer) return false;
    SDL_RenderSetLogicalSize(renderer, kScreenWidth, kScreenHeight);  // scales pen positions back as well
    texture = SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_STREAMING, kScreenWidth,
                                kScreenHeight);
    picture = MakeSurface(kScreenWidth, kScreenHeight);
    shown = MakeSurface(kScreenWidth, kScreenHeight);
    return texture && picture && shown;
  }

  void Draw(int output) {
    if (!renderer || (SDL_GetWindowFlags(window) & (SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED))) return;
    DrawOutput(output, *picture);
    constexpr int kPitch = kScreenWidth * 4;
    if (!stale && !memcmp(picture->Row(0), shown->Row(0), kPitch * kScreenHeight)) return;
    stale = false;
    std::swap(picture, shown);
    SDL_UpdateTexture(texture, nullptr, shown->Row(0), kPitch);
    SDL_RenderClear(renderer);
    SDL_RenderCopy(renderer, texture, nullptr, nullptr);
    SDL_RenderPresent(renderer);
  }

  void Close() {
    if (texture) SDL_DestroyTexture(texture);
    if (renderer) SDL_DestroyRenderer(renderer);
    if (window) SDL_DestroyWindow(window);
    *this = {};
  }
};

class Desktop {
 public:
  bool Open(bool seen) {
    for (int output = 0; output < kOutputs; ++output)
      if (!screens_[output].Open(output, seen)) return false;
    panel_ = SDL_GetWindowID(screens_[kPanel].window);
    return true;
  }

  void Draw() {
    for (int output = 0; output < kOutputs; ++output) screens_[output].Draw(output);
  }

  void Close() {
    for (Screen& screen : screens_) screen.Close();
  }

  void Rest() { touch_.Rest(); }

  void Handle(const SDL_Event& event) {
    switch (event.type) {
      case SDL_MOUSEBUTTONDOWN:
        if (OnPanel(event.button) && OnPicture(event.button))
          touch_.Down(kMouse, event.button.x, event.button.y);
        break;
      case SDL_MOUSEMOTION:
        if (event.motion.windowID == panel_) touch_.Move(kMouse, event.motion.x, event.motion.y);
        break;
      case SDL_MOUSEBUTTONUP:
        if (OnPanel(event.button)) touch_.Up(kMouse);
        break;
      case SDL_FINGERDOWN:
        if (event.tfinger.windowID == panel_) touch_.Down(event.tfinger.fingerId, X(event), Y(event));
        break;
      case SDL_FINGERMOTION:
        touch_.Move(event.tfinger.fingerId, X(event), Y(event));
        break;
      case SDL_FINGERUP:
        touch_.Up(event.tfinger.fingerId);
        break;
      case SDL_KEYDOWN:
      case SDL_KEYUP:
        Key(event.key);
        break;
      case SDL_WINDOWEVENT:
        for (Screen& screen : screens_) screen.stale = true;
        if (event.window.event == SDL_WINDOWEVENT_CLOSE)
          kill(getpid(), SIGTERM);  // either one: the box is one thing
        break;
      case SDL_QUIT:  // a Wayland display has gone
        kill(getpid(), SIGTERM);
        break;
    }
  }

 private:
  bool OnPanel(const SDL_MouseButtonEvent& event) const {
    return event.windowID == panel_ && event.button == SDL_BUTTON_LEFT;
  }
  // A window of another shape has black edges beside the picture.
  static bool OnPicture(const SDL_MouseButtonEvent& event) {
    return event.x >= 0 && event.x < kScreenWidth && event.y >= 0 && event.y < kScreenHeight;
  }
  static int X(const SDL_Event& event) { return int(event.tfinger.x * kScreenWidth); }
  static int Y(const SDL_Event& event) { return int(event.tfinger.y * kScreenHeight); }

  void Key(const SDL_KeyboardEvent& event) {
    uint16_t code = KeyCodeOf(event.keysym.scancode);
    if (!code) return;
    keys_.Add(EV_KEY, code, event.type == SDL_KEYUP ? 0 : event.repeat ? 2 : 1);
    keys_.Send();
  }

  Screen screens_[kOutputs];
  uint32_t panel_ = 0;
  TouchPanel touch_;
  InputPipe keys_{"/dev/event2"};
};

// Never destroyed: a program that ends without Plat_Shutdown still has it.
std::thread& thread = *new std::thread;
std::atomic<bool> stopping, areOpen;

// Whoever has started the program looks for them, and reads no log.
void TellNoWindows(const char* why) { fprintf(stderr, "The box can't open its windows: %s\n", why); }

// Xlib calls exit() on the windows' thread once its server has gone. The program's other threads still run,
// and exit() would wait for them for ever; but first it destroys what belongs to the thread that calls it.
struct EndOfDisplay {
  bool isClosed = false;
  ~EndOfDisplay() {
    if (!isClosed) _exit(EXIT_FAILURE);
  }
};

void Run() {
  SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
  SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");  // the click that chooses the panel is a touch
  SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "0");
  SDL_SetHint(SDL_HINT_RENDER_SCALE_QUALITY, "linear");  // small texts can be read in a small window
  // Before anything is opened: the display may go meanwhile.
  thread_local EndOfDisplay display;
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) {
    TellNoWindows(SDL_GetError());
    SDL_TLSCleanup();
    display.isClosed = true;
    return;
  }
  // Without a desktop nobody looks at the windows, but their input counts.
  const char* driver = SDL_GetCurrentVideoDriver();
  bool seen = strcmp(driver, "dummy") != 0 && strcmp(driver, "offscreen") != 0;
  if (!seen && !getenv("SDL_VIDEODRIVER")) TellNoWindows("no display answers");
  Desktop desktop;
  bool open = desktop.Open(seen);
  if (!open) TellNoWindows(SDL_GetError());
  areOpen = open && seen;
  while (open && !stopping) {
    SDL_Event event;
    while (SDL_PollEvent(&event)) desktop.Handle(event);
    desktop.Rest();
    desktop.Draw();
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    timespec wait = {0, seen ? kFrameNanoseconds - now.tv_nsec % kFrameNanoseconds : kUnseenNanoseconds};
    nanosleep(&wait, nullptr);
  }
  areOpen = false;
  desktop.Close();
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
  SDL_TLSCleanup();
  display.isClosed = true;
}

}  // namespace

void StartWindows() {
  if (thread.joinable()) return;
  stopping = false;
  // Signals belong to the program's own threads; a pipe without reader must not end it.
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_SETMASK, &all, &before);
  thread = std::thread(Run);
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

bool AreWindowsOpen() { return areOpen; }

void StopWindows() {
  if (!thread.joinable()) return;
  stopping = true;
  thread.join();
}

}  // namespace ktv
