// Message queues: everything that happens reaches the application as a KMMsg on the message thread.
#pragma once

#include <cstdint>
#include <functional>

namespace ktv {

struct KMMsg {
  void* hwnd;
  int32_t code;
  intptr_t wParam;
  intptr_t lParam;
  int32_t seconds, microseconds;  // time of day; input messages only
  uint32_t extra;
};

enum KMMessageCode : int32_t {
  MSG_LBUTTONDOWN = 1,  // pen messages: wParam the millisecond tick, lParam x | y << 16
  MSG_LBUTTONUP = 2,
  MSG_LBUTTONDBLCLK = 3,
  MSG_MOUSEMOVE = 4,
  MSG_RBUTTONDOWN = 5,
  MSG_RBUTTONUP = 6,
  MSG_RBUTTONDBLCLK = 7,
  KM_MSG_KEYDOWN = 16,  // key; kKeyRepeats when an event device's key is held down
  MSG_KEYUP = 18,
  MSG_SERIAL = 20,  // a byte of the button panel
  MSG_PAINT = 177,
  MSG_QUIT = 320,
  MSG_TIMER = 324,
  MSG_FIVESWIPERIGHT = 729,
  MSG_FIVESWIPEUP = 732,
  MSG_TWOFINGERSWIPERIGHT = 733,
  MSG_GRABSCREEN = 734,
  MSG_FIVESWIPELEFT = 746,
  MSG_FIVESWIPEDOWN = 747,

  // What lower modules tell the windows. Above every code that a room command can reach.
  kMsgTuneChanged = 0x10000,  // key or volume of the song changed
  kMsgSecondVideoOpened,      // wParam kind, lParam handle number
  kMsgSceneSoundEnded,
  kMsgLiveShowType,  // wParam new type
  kMsgCall,          // wParam a MessageCall that the handler deletes
};
constexpr int kKeyRepeats = -1;

constexpr int PenX(intptr_t lParam) { return static_cast<int>(lParam & 0xFFFF); }
constexpr int PenY(intptr_t lParam) { return static_cast<int>((lParam >> 16) & 0xFFFF); }
constexpr intptr_t PenPosition(int x, int y) {
  return static_cast<intptr_t>(uint32_t(x) | uint32_t(y) << 16);
}

// ---- The main queue: any thread posts, the message thread takes

int KM_QueueMessage(const KMMsg* msg);  // input: at most 159 wait; 0 when full, the message is lost
void KM_DropInput();                    // that nobody has taken
int KM_PostMessage(void* hwnd, int code, intptr_t wParam, intptr_t lParam);  // the same ring; -2 when full
int KM_SendNotifyMessage(void* hwnd, int code, intptr_t wParam, intptr_t lParam);  // unbounded, never lost
// For what phones and other boxes say, hundreds of times perhaps: touches and all else go first.
int KM_SendPatientMessage(void* hwnd, int code, intptr_t wParam, intptr_t lParam);
bool KM_PatientIsWaiting(int code);
int KM_PostQuitMessage(void* hwnd);
int KM_GetMessage(KMMsg* msg, void* hwnd);   // waits; 0 for the quit message
int KM_PeekMessage(KMMsg* msg, void* hwnd);  // 0 when there is none
bool KM_MoveIsWaiting();  // the pen has moved on meanwhile: a drag leaves out this frame, so that it never
                          // lags

// Runs the window procedure at once, on this thread and without a lock.
void KM_SendMessage(void* hwnd, int code, intptr_t wParam, intptr_t lParam);
void KM_DispatchMessage(const KMMsg* msg);
int KM_TranslateMessage(const KMMsg* msg);

// Has `function` run on the message thread, unless `window` is not 0 and no longer open by then.
struct MessageCall {
  std::function<void()> function;
  uint32_t window;
};
using KMSender = int(void* hwnd, int code, intptr_t wParam, intptr_t lParam);
void CallOnMessageThread(std::function<void()> function, uint32_t window = 0,
                         KMSender* send = KM_SendNotifyMessage);

// ---- The draw queue: any thread posts, the draw thread takes

int KM_SendDrawNotifyMessage(void* hwnd, int code, intptr_t wParam, intptr_t lParam);
void KM_GetDrawLock();              // waits until something was posted
int KM_GetDrawMessage(KMMsg* msg);  // never waits; 0 when the queue is empty
int KM_HasDrawMessage(bool (*isMeant)(int code) = nullptr);
void KM_DropDrawMessages(bool (*isMeant)(int code));

// ---- Queues themselves

struct KMMsgQueue;
extern KMMsgQueue km_mg_msgs;
extern KMMsgQueue km_mg_msgs_my;  // patient messages
extern KMMsgQueue km_mg_msgs_draw;
int KM_InitMsgQueue(KMMsgQueue* queue, int slots);  // 1, or 0 without memory
void KM_DestroyMsgQueue(KMMsgQueue* queue);
KMMsgQueue* KM_GetMsgQueue(void* hwnd);

// The queue's timer `slot` (0 to 7) has run out: MSG_TIMER comes after everything that waits. Keeping the
// time is the caller's.
void FireTimer(KMMsgQueue* queue, int slot, void* hwnd, intptr_t id);

}  // namespace ktv
