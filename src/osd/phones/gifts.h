// A gift that a guest sends from a phone: a short animation, with the guest's words or the guest's picture.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "device/box.h"
#include "osd/phones/gift_pack.h"
#include "widget/dc.h"

namespace ktv {

class Worker;

enum GiftType : int { kTextGift = 0, kUserGift = 1, kLoginEffect = 2 };

using SharedPicture = std::shared_ptr<DrawingContext>;
struct GiftFrame {
  Spot at;
  SharedPicture picture;     // null: an empty frame
  bool showsBanner = false;  // of a text gift
};

// Places are those on a screen of 1,920 x 1,080.
struct GiftRecord {
  // What the message says
  int id = 0, type = kTextGift;
  std::string text;                 // kTextGift
  std::string header, nick, grade;  // the others: the sender's picture, name and level

  // What the venue's catalogue says
  std::string name, packPath, videoPath;
  int seconds = 0;

  // What lies in the pack
  std::vector<GiftFrame> frames;
  SharedPicture banner, shadow, level;  // the shadow is the shape of the sender's picture
  Spot bannerAt, headAt, nickAt, levelAt;
  int nickWidth = 0;
  int fontSize = 0;
  uint32_t colour = 0, outline = 0;
};

std::optional<GiftRecord> ParseGiftMsg(std::string_view json);  // asks the venue for its catalogue
bool InitGiftNode(GiftRecord& gift);                            // loads its pack
void ShowGiftNode(Worker& self, const GiftRecord& gift);
extern SharedInt gGiftIsWanted;  // 0 ends the one that is shown or made ready
void ClearGifts();

}  // namespace ktv
