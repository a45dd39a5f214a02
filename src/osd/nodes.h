// The transparent picture layer over the room's video: 41 slots, laid over each other by one compositor
// thread.
//
// Two ways to draw. A picture that is made anew is drawn in peace into a context of its own and handed over:
//   KROsd_ShowPicture(slot, std::move(picture), x, y);
// One that moves is changed in place, between two passes of the compositor:
//   while (KROsd_WaitForPass(self)) {
//     OsdDrawing drawing(slot);  // holds the slot: blits only, no text, no waiting
//     if (drawing) KROsdBitBlt(drawing.Context(), ...);
//   }
// Rectangles, the shown flag and the opacity may be written at any time. What changed is seen by the next
// pass.
#pragma once

#include "device/box.h"
#include "device/lock.h"
#include "platform/board.h"
#include "widget/dc.h"

namespace ktv {

class Worker;

enum OsdSlot : int {  // higher slots lie on top, but for what always stands on the TV: see StackingOrder()
  OSDNODE_CONFESS = 0,
  OSDNODE_LOOPPICTURE = 1,
  OSDNODE_SMALLVIDEO = 2,
  OSDNODE_PHONEMSG = 3,
  OSDNODE_REDPACKET = 4,
  OSDNODE_CHUANSHAO = 5,
  OSDNODE_PHONEMV = 6,
  OSDNODE_SCORE = 7,
  OSDNODE_LYRIC = 8,
  OSDNODE_TRANSLYRIC = 9,
  OSDNODE_CAPTION = 10,
  OSDNODE_INFOBAR = 11,
  OSDNODE_LOGO = 12,
  OSDNODE_STATUS = 13,
  OSDNODE_MICROPHONE = 14,
  OSDNODE_CALLSERVICE = 15,
  OSDNODE_GAME = 16,
  OSDNODE_CHEER = 17,
  OSDNODE_MOBILEPIC = 18,
  OSDNODE_SCORESWITCH = 19,
  OSDNODE_ADVERTISEMENT = 20,
  OSDNODE_SCORERESULT = 21,
  OSDNODE_BARRAGE = 22,
  OSDNODE_USERMSG = 23,
  OSDNODE_GREETING = 24,
  OSDNODE_TALENTSHOW = 25,
  OSDNODE_NEXTSONG = 26,
  OSDNODE_USERCODE = 27,
  OSDNODE_CODEPICTURE = 28,
  OSDNODE_GIFT = 29,
  OSDNODE_GIFT2 = 30,
  OSDNODE_PAPAPA = 35,
  OSDNODE_COUNT = 41,
};

struct OsdRect {
  SharedInt x{0}, y{0}, width{0}, height{0};

  void operator=(const KMRect& rect);
  operator KMRect() const { return {x, y, width, height}; }
};

struct OsdNode {
  OsdRect destination;  // on the plane
  OsdRect source;       // the part of its picture; stretched when the sizes differ
  OsdRect video;        // on the plane: there the video shows, and no lower slot. Empty: nowhere
  SharedInt shown{0};
  SharedInt opacity{255};
  SharedInt drawings{0};  // counts the changes of its pixels
  CriticalSection mutex = PTHREAD_MUTEX_INITIALIZER;
  std::atomic<HDC> dc{nullptr};  // its picture, null: not set up. Replaced with the mutex held.
};
extern OsdNode gOsdNode[OSDNODE_COUNT];

// Sets a slot up, hidden and transparent. inDesignUnits 1: the place is given for a screen of 1,920 x 1,080.
void KROsd_InitOsdNode(int slot, int x, int y, int width, int height, int inDesignUnits);
void KROsd_ReleaseOsdNode(int slot);     // hides it and frees its picture
void KROsdShowChangeRect(KMRect* rect);  // from design units to the plane, moved up to end inside it

// Replaces the slot's picture and shows it at its own size; a null picture releases the slot.
void KROsd_ShowPicture(int slot, MemoryDC picture, int x, int y);
void KROsd_ShowPicture(int slot, MemoryDC picture, const KMRect& place);  // stretched to the place
// The same, with a video seen through that part of the picture, whatever else lies there.
void KROsd_ShowPictureAroundVideo(int slot, MemoryDC picture, int x, int y, const KMRect& video);
// At a place that the venue gives for a larger TV too: moved up and to the left until it is seen whole.
void KROsd_ShowWholePicture(int slot, MemoryDC picture, int x, int y);

// Holds a slot whose pixels change. False: it is not set up.
class OsdDrawing {
 public:
  explicit OsdDrawing(int slot) : node_(gOsdNode[slot]), held_(node_.mutex) {}
  ~OsdDrawing() { ++node_.drawings; }
  explicit operator bool() const { return node_.dc != nullptr; }
  HDC Context() const { return node_.dc; }

 private:
  OsdNode& node_;
  LockGuard held_;
};

void ClearOSDScreen();  // empties the plane; the next pass draws what is shown

// ---- The compositor

void KROSD_MainThread();               // starts it, and the threads of this folder that nobody else starts
void ComposeOsd();                     // one pass
bool KROsd_WaitForPass(Worker& self);  // until the next pass is done; false: the caller is to stop

}  // namespace ktv
