/*
 * Starts and clears the overlays for what phones send, and runs the thread of the star-slap game
 * itself. That thread looks at the game's state every 100 ms and lays the game's context over a
 * node as large as the OSD. When the game stops, it releases the node.
 */
#include "osd/phones/phone_overlays.h"

#include "device/worker.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/phones/gifts.h"
#include "osd/phones/greeting.h"
#include "osd/phones/phone_cards.h"
#include "osd/phones/phone_pictures.h"
#include "osd/phones/phone_texts.h"

namespace ktv {

OverlaySlots gOverlaySlots;

// ---- The star-slap game

HDC PaPaPaOsdUpdataDC = nullptr;
SharedInt gnPaPaPaGameState{1};

void KRPaPaPaThread() {
  constexpr int kWidth = 1280, kHeight = 720, kStopped = 1;
  // Made before the thread starts, which reads it without a check.
  if (!PaPaPaOsdUpdataDC) PaPaPaOsdUpdataDC = CreateCompatibleDCEx(nullptr, kWidth, kHeight);
  StartJob("star-slap game on the TV", [](Worker& self) {
    while (self.Wait(100)) {
      OsdNode& node = gOsdNode[OSDNODE_PAPAPA];
      if (gnPaPaPaGameState == kStopped) {
        // Without a node the end was already dealt with, so the context is wiped once per game and
        // the next one does not open with old pictures.
        if (!node.dc) continue;
        KROsd_ReleaseOsdNode(OSDNODE_PAPAPA);
        OsdClearBox(PaPaPaOsdUpdataDC, 0, 0, kWidth, kHeight);
        continue;
      }
      // Reached when paused too: the last picture stays.
      if (!node.dc) KROsd_InitOsdNode(OSDNODE_PAPAPA, 0, 0, KROSDWIDTH, KROSDHEIGHT, 0);
      if (OsdDrawing drawing(OSDNODE_PAPAPA); drawing) {
        const KMRect all = WholeOf(drawing.Context());
        OsdClearBox(drawing.Context(), 0, 0, all.w, all.h);
        LayPicture(drawing.Context(), all, PaPaPaOsdUpdataDC);
      }
      node.shown = 1;
    }
  });
}

void ClearPhoneOverlays() {
  ClearPhoneTexts();
  KRClearGreetingMsgOnOSD();
  ClearPhonePictures();
  ClearGifts();
  AppendRedPacket("");
  EndPhoneMessage();
}

void StartPhoneOverlays() {
  StartPhoneTexts();
  KRBarrageThread();
  StartGreetings();
  StartPhonePictures();
  ShowGiftThread();
  KRChuanShaoThread();
  KRRedPacketShowPicThread();
  KRPaPaPaThread();
}

}  // namespace ktv
