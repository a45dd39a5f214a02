// The venue's talent show, and the thread that follows the room's state: its QR code and its lights.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "device/json.h"
#include "device/lock.h"
#include "widget/image.h"

namespace ktv {

struct EventObject;

struct XuanxiuTvInfo {
  int32_t method = 0;
  int32_t x = 0, y = 0;                              // of the show's picture on the TV
  int32_t pictureX = 0, pictureY = 0, pictureW = 0;  // of the code within it
  int32_t times = 0;
  std::string picture, data1, data2;
  std::string recordingsHotspots, shareHotspots, signUpButton, recordingsBackground;
};

std::optional<int> GetXuanxiuStatus();  // above 0: the show is on; -1 not understood. Nothing: no answer
int GetXuanxiuTvInfo(int lines);        // 1, or -1 when the layout lacks this display
std::shared_ptr<const XuanxiuTvInfo> TalentShow();  // gpXuanxiuTvInfo; null: none
std::shared_ptr<const XuanxiuTvInfo> ReadTalentShow(const Json& layout, int lines);

// The QR picture of the show; the TV's threads read it under the lock.
extern CriticalSection gXuanxiuCodeLock;
extern PicturePtr gpXuanxiuCodeImage;
int GetXuanxiuCode(int width, int height, PicturePtr& image);  // 0, or -1

// Each song that is only sound counts; after some of them the TV shows the show's picture.
void NoteSongOfTalentShow();
extern EventObject* gXuanxiuSwitchEvent;

void CheckRoomStatThead();  // starts the thread

// 1: no talent show, the recordings page is the usual one.
int GetMusicRecordFlag();
void SetMusicRecordFlag(int flag);

}  // namespace ktv
