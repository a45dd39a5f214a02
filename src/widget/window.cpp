// Start and end of the windowing layer.

#include "widget/window.h"

#include "device/log.h"
#include "device/worker.h"
#include "widget/dc.h"
#include "widget/input.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr int kQueueSlots = 160;
constexpr const char* kEventDevices[] = {"/dev/event0", "/dev/event1", "/dev/event2"};
constexpr int kEventDeviceCount = 3;

struct Layer {
  KMInput input{};
  Worker eventThreads[kEventDeviceCount];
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
  const bool queues =
      KM_InitMsgQueue(&km_mg_msgs, kQueueSlots) && KM_InitMsgQueue(&km_mg_msgs_draw, kQueueSlots);
  DebugLog("test/km_sys", __LINE__, "initdev\n");
  for (int i = 0; i < kEventDeviceCount; ++i) {
    gLayer->eventThreads[i].Start("input", [path = kEventDevices[i]](Worker& self) { USBEvent(path, self); });
  }
  return queues;
}

void KM_Destroy() {
  if (!gLayer) return;
  for (Worker& thread : gLayer->eventThreads) thread.AskToStop();
  for (Worker& thread : gLayer->eventThreads) thread.Stop();
  TermNative();
  KM_DestroyMsgQueue(&km_mg_msgs);
  KM_DestroyMsgQueue(&km_mg_msgs_draw);
  TermNativeInput();
  cur_input = nullptr;
  delete gLayer;
  gLayer = nullptr;
}

int SetShallVersion(int flag) { return gnShallVer = flag; }
int HandWriteUseTPanel(int flag) { return gnHandWriteUseTPanel = flag; }

}  // namespace ktv
