// Start and end of the windowing layer.

#include "widget/window.h"

#include <iterator>

#include "device/log.h"
#include "device/worker.h"
#include "widget/dc.h"
#include "widget/input.h"
#include "widget/messages.h"
#include "widget/screen_device.h"

namespace ktv {

namespace {

constexpr int kQueueSlots = 160;
constexpr KMMsgQueue* kQueues[] = {&km_mg_msgs, &km_mg_msgs_my, &km_mg_msgs_draw};
constexpr void (*kEventLoops[])(Worker&) = {USBNewEventLoop, USBInputEventLoop, USBInput2EventLoop};

struct Layer {
  KMInput input{};
  Worker eventThreads[std::size(kEventLoops)];
};
Layer* gLayer = nullptr;

int gnHandWriteUseTPanel = 0;

}  // namespace

int KM_Init() {
  if (gLayer) return 1;
  gLayer = new Layer;
  cur_input = &gLayer->input;
  InitNative();
  InitNativeInput(cur_input, "/dev/psaux", "PS2");
  bool queues = true;
  for (KMMsgQueue* queue : kQueues) queues &= KM_InitMsgQueue(queue, kQueueSlots) == 1;
  DebugLog("test/km_sys", __LINE__, "initdev\n");
  for (size_t i = 0; i < std::size(kEventLoops); ++i) gLayer->eventThreads[i].Start("input", kEventLoops[i]);
  return queues;
}

void KM_Destroy() {
  if (!gLayer) return;
  for (Worker& thread : gLayer->eventThreads) thread.AskToStop();
  for (Worker& thread : gLayer->eventThreads) thread.Stop();
  TermNative();
  for (KMMsgQueue* queue : kQueues) KM_DestroyMsgQueue(queue);
  TermNativeInput();
  cur_input = nullptr;
  delete gLayer;
  gLayer = nullptr;
}

int SetShallVersion(int flag) { return gnShallVer = flag; }
int HandWriteUseTPanel(int flag) { return gnHandWriteUseTPanel = flag; }

}  // namespace ktv
