/*
 * Draws the card for a picture, recording, text or video that a guest sends from a phone, and puts
 * it on the phone message node. DrawPhoneCard builds the card in memory: the boxes first, then the
 * sender's title and head, then the content, and last a second box below for an added voice or
 * text. The caller owns the result and hands it to one of the two Show functions, of which one
 * leaves a place for the video. Drawing and showing each look up the layout by the TV's
 * resolution, so it must not change between them.
 */
#include "osd/phones/phone_message_card.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "device/lock.h"
#include "device/log.h"
#include "ktv/cloud/qr_codes.h"
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "osd/shared_pictures.h"

namespace ktv {

namespace {

enum FramePicture : int {
  kHeadBox = 50,
  kVideoBox = 51,
  kMessageBox = 52,
  kVoiceIcon = 53
};  // of gpApachePic

struct LineStart {
  int x, y;
};

// In pixels of the plane, inside the card.
struct Layout {
  int x, y, width;
  int mediaHeight, textHeight;            // of cards with a picture or video, and of the others
  int extensionOverlap, extensionHeight;  // the second box below
  int titleSize, bodySize, lineHeight;
  KMRect title, head, media;
  int frameX;
  int firstLineX, lineX, lineEnd;  // of texts; the first line is indented
  int bodyY[2];
  int extensionText;  // below the second box's top
};
// The values are given by position, so they must keep the order of the fields. With a second box,
// the plane of a picture's card is 391 - 50 + 157 = 498 high, and that box begins at 341.
constexpr Layout kTall = {0,
                          50,
                          569,
                          391,
                          157,
                          50,
                          157,
                          14,
                          14,
                          23,
                          {125, 40, 270, 14},
                          {36, 36, 58, 58},
                          {125, 70, 340, 256},
                          78,
                          150,
                          125,
                          479,
                          {66, 89},
                          43};
constexpr Layout kLow = {
    20, 10,  413, 274, 118,      40, 118, 10, 12, 16, {84, 29, 200, 10}, {25, 25, 38, 38}, {84, 46, 230, 172},
    40, 106, 84,  314, {44, 60}, 28};

const Layout& LayoutOfTv() { return gnResolution <= 480 ? kLow : kTall; }

std::string ApplicationOf(const PhoneVoiceMsg& message) {
  if (message.Appid.empty()) return "";
  LockGuard held(gLoadQRCodeLock);
  // Entry 0 is passed over, and the size of the vector limits the count as well: an empty one
  // gives -1 and no round. The name is copied while the lock is held.
  const int count = std::min<int>(gnSoftwareCount, int(gQRCodeDcInfo_st.size()) - 1);
  for (int n = 1; n <= count; ++n) {
    if (gQRCodeDcInfo_st[n].tag == message.Appid) return gQRCodeDcInfo_st[n].name;
  }
  return "";
}

// A long name leaves room for what has been sent.
std::string Title(const PhoneVoiceMsg& message, const OsdTextStyle& style, int width) {
  // Picked by nMsgType - 1, so the type must be 1 to 4.
  constexpr const char* kSent[] = {"图片", "录音", "文字", "视频"};
  const std::string application = ApplicationOf(message);
  const std::string sent = (application.empty() ? "" : "从" + application) + "发来一" +
                           (message.nMsgType == kPictureMsg ? "张" : "段") + kSent[message.nMsgType - 1];
  return ShortenOsdText(message.UserName, style, width - OsdTextWidth(sent, style)) + sent;
}

// The text in at most so many lines, of which the first is shorter; what is left out shows as "..".
std::vector<std::string> Lines(std::string_view text, size_t most, const OsdTextStyle& style,
                               const Layout& layout) {
  std::vector<std::string> lines;
  while (!text.empty() && lines.size() < most) {
    const int width = layout.lineEnd - (lines.empty() ? layout.firstLineX : layout.lineX);
    const std::string_view line = FitOsdWords(text, style, width).text;
    // Nothing fits into the width; without this the loop would add empty lines up to the limit.
    if (line.empty()) break;
    // The last line allowed is given all the text that is left, so that it gets the dots only if
    // some of it is lost.
    lines.push_back(lines.size() + 1 == most ? ShortenOsdText(text, style, width) : std::string(line));
    text.remove_prefix(line.size());
  }
  return lines;
}

MemoryDC FrameOf(int number) {
  const KRImage* image = gpApachePic[number];
  return image ? OsdPictureOf(*image) : nullptr;
}

void DrawHead(HDC card, const PhoneVoiceMsg& message, const Layout& layout) {
  if (message.UserPic.empty()) return;
  const MemoryDC picture = LoadOsdPicture(message.UserPic);
  if (!picture) return DebugLog("osd/osd", __LINE__, "ERROR:Get Head %s \n", message.UserPic.c_str());
  // Scaled and rounded in a plane of its own, so the corners are cut from the head and not from
  // the card.
  const MemoryDC head = NewOsdPicture(layout.head.w, layout.head.h);
  if (!head) return;
  LayPicture(head.get(), WholeOf(head.get()), picture.get());
  RoundCorners(head.get(), WholeOf(head.get()), 4);
  LayPicture(card, layout.head.x, layout.head.y, head.get());
}

// As large as the card has room for it.
void DrawMedia(HDC card, HDC picture, const Layout& layout) {
  const KMRect size = WholeOf(picture), &media = layout.media;
  // The larger ratio makes both sides fit: 680 x 256 in a place of 340 x 256 gives 2, so the
  // picture becomes 340 x 128 and lies 64 below the top of its place. Smaller pictures are
  // enlarged the same way.
  const double scale = std::max(double(size.w) / media.w, double(size.h) / media.h);
  // At least one pixel each way, for pictures that are very long and thin.
  const int width = std::max(int(size.w / scale), 1), height = std::max(int(size.h / scale), 1);
  const MemoryDC sized = NewOsdPicture(width, height);
  if (!sized) return;
  LayPicture(sized.get(), WholeOf(sized.get()), picture);
  RoundCorners(sized.get(), WholeOf(sized.get()), 12);
  LayPicture(card, media.x + (media.w - width) / 2, media.y + (media.h - height) / 2, sized.get());
}

void DrawBody(HDC card, const std::string& text, const Layout& layout) {
  const OsdTextStyle style = {.size = layout.bodySize, .plain = true};
  int x = layout.firstLineX, n = 0;
  for (const std::string& line : Lines(text, std::size(layout.bodyY), style, layout)) {
    DrawOsdText(card, x, layout.bodyY[n++], line, style);
    x = layout.lineX;
  }
}

void DrawExtension(HDC card, const PhoneVoiceMsg& message, const Layout& layout, int top) {
  constexpr size_t kMostLines = 3;
  // Voice goes before text: if a message has both, only the icon is drawn.
  if (HasVoiceExtension(message)) {
    const MemoryDC icon = FrameOf(kVoiceIcon), box = FrameOf(kMessageBox);
    const int height = box ? WholeOf(box.get()).h : layout.extensionHeight;
    if (icon) LayPicture(card, layout.media.x, top + (height - WholeOf(icon.get()).h) / 2, icon.get());
    return;
  }
  const OsdTextStyle style = {.size = layout.titleSize, .colour = 0xFF8E8E8E, .plain = true};
  const std::vector<std::string> lines = Lines(message.TextInfo, kMostLines, style, layout);
  int x = layout.firstLineX;
  // Each line short of three moves the text down by half a line, to keep it centred: two lines of
  // 23 begin 11 lower.
  int y = top + layout.extensionText + int(kMostLines - lines.size()) * layout.lineHeight / 2;
  for (const std::string& line : lines) {
    DrawOsdText(card, x, y, line, style);
    x = layout.lineX;
    y += layout.lineHeight;
  }
}

}  // namespace

MemoryDC DrawPhoneCard(const PhoneVoiceMsg& message, HDC picture) {
  const Layout& layout = LayoutOfTv();
  const bool isVideo = message.nMsgType == kVideoMsg, hasMedia = isVideo || message.nMsgType == kPictureMsg;
  const bool isExtended = HasVoiceExtension(message) || HasTextExtension(message);
  // A video whose origin isn't 0 gets no head box, title or head.
  const bool hasSender = !isVideo || message.nOriginType == 0;
  const int height = hasMedia ? layout.mediaHeight : layout.textHeight,
            below = height - layout.extensionOverlap;
  MemoryDC owner = NewOsdPicture(layout.width, isExtended ? below + layout.extensionHeight : height);
  HDC card = owner.get();
  if (!card) return owner;

  if (hasSender) LayPicture(card, 0, 0, FrameOf(kHeadBox).get());
  // Laid before the main box, which then covers the rows where the two overlap.
  if (isExtended) LayPicture(card, layout.frameX, below, FrameOf(kMessageBox).get());
  LayPicture(card, layout.frameX, 0, FrameOf(hasMedia ? kVideoBox : kMessageBox).get());

  if (hasSender) {
    const OsdTextStyle style = {.size = layout.titleSize, .colour = 0xFF8E8E8E, .plain = true};
    // Cut once more, because the part behind the name can be wider than the title all by itself.
    DrawOsdText(card, layout.title.x, layout.title.y,
                FitOsdText(Title(message, style, layout.title.w), style, layout.title.w), style);
    DrawHead(card, message, layout);
  }
  // The picture may be null; the card then keeps its box without one.
  if (picture) DrawMedia(card, picture, layout);
  if (message.nMsgType == kVoiceMsg)
    LayPicture(card, layout.media.x, layout.media.y, FrameOf(kVoiceIcon).get());
  if (message.nMsgType == kTextMsg) DrawBody(card, message.TextInfo, layout);
  if (isExtended) DrawExtension(card, message, layout, below);
  return owner;
}

void ShowPhoneCard(MemoryDC card) {
  const Layout& layout = LayoutOfTv();
  KROsd_ShowPicture(OSDNODE_PHONEMSG, std::move(card), layout.x, layout.y);
}

void ShowPhoneCardAroundVideo(MemoryDC card) {
  const auto& [x, y, width, height] = LayoutOfTv().media;
  KROsd_ShowPictureAroundVideo(OSDNODE_PHONEMSG, std::move(card), LayoutOfTv().x, LayoutOfTv().y,
                               {x, y, width, height - 2});
}

}  // namespace ktv
