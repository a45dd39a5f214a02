/*
 * Keeps the chosen songs in a vector, in step with the medley that the queue holds: AddPick and
 * DeletePick change the queue first and the vector only if the queue agreed, so that a number
 * means the same song in both. One layout, PlaceOfPick, serves the buttons, the photos, the delete
 * signs and the target of a flying song. Painting goes into a device context, and the 3D picture
 * of the panel shows it only after UploadPicks.
 */
#include "ui/services/medley/picks.h"

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "gfx3d/image.h"
#include "ktv/net/servers.h"
#include "ktv/queue/medley.h"
#include "ktv/queue/playlist.h"
#include "ktv/room/notices.h"
#include "ui/lists/picture_store.h"
#include "ui/services/medley/medley.h"
#include "ui/songs/singer_photo.h"
#include "ui/window/canvas.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/krdc.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr int kPlacePicture = 173, kDeletePicture = 174, kMakePicture = 176;  // in gpPngPic
constexpr int kPerRow = 3, kGap = 24, kRowPitch = 110;
constexpr KRPoint kDeleteFromPlace = {70, -10}, kMakeAt = {40, 476};

MedleySongs picks;  // beside those of the queue, which know no singer's number

// Three to a row: n = 4 is column 1 of row 1, at y 226 + 110 = 336. The size comes from
// gChuanShao_Pic[0], so that must be loaded before.
KMRect PlaceOfPick(int n) {
  const int width = gChuanShao_Pic[0].nWidth;
  return {40 + n % kPerRow * (width + kGap), 226 + n / kPerRow * kRowPitch, width, gChuanShao_Pic[0].nHeight};
}

KRPoint DeleteAt(int n) {
  return {PlaceOfPick(n).x + kDeleteFromPlace.x, PlaceOfPick(n).y + kDeleteFromPlace.y};
}

// Each call makes a new context, which the returned Picture owns. It is null if the picture isn't
// there.
Picture ContextOf(int picture) {
  return gpPngPic[picture] ? OwnPicture(CreateCompatibleDCExFromImage(ghDC, gpPngPic[picture])) : nullptr;
}

// The venue keeps its singers' pictures upside down.
MemoryDC DefaultPhoto(PictureSize size) {
  const std::string address = CommandText("http://%s/ActorImage3D/DefaultActor.jpg", gKtvsvrip.Get().c_str());
  const Picture kept = PictureAt(address, size, {kMedleyPage}).picture;
  MemoryDC upright(kept ? CreateCompatibleDCEx(nullptr, size.width, size.height) : nullptr);
  // Row 0 takes the source's last row, size.height - 1, and so on upwards. Without a source
  // upright is null, the loop doesn't run and null is returned.
  for (int y = 0; upright && y < size.height; ++y)
    KRBitBlt(upright.get(), 0, y, size.width, 1, kept.get(), 0, size.height - 1 - y);
  return upright;
}

void DrawPhoto(HDC to, const KMRect& place, int singerId) {
  if (DrawPicture(to, place, std::to_string(singerId), {kMedleyPage},
                  {.corners = Rounding::kLarge, .fetch = FetchSingerPhoto}) == PictureState::kMissing)
    DrawPicture(to, place, "", {},
                {.corners = Rounding::kLarge, .standIn = DefaultPhoto({place.w, place.h}).get()});
}

void LayDeleteSign(HDC to, int n, HDC frames, bool isPressed) {
  constexpr int kOver = 49;
  const auto [x, y] = DeleteAt(n);
  // The picture holds two frames, one above the other: at a height of 60 the normal sign starts at
  // 0 and the pressed one at 30.
  const int w = WidthOf(frames), h = HeightOf(frames) / 2;
  if (h > 0) KRBitBltEx(to, x, y, w, h, kOver, frames, 0, isPressed ? h : 0, w, h, to, x, y, w, h, 0, 255);
}

}  // namespace

void DrawDeleteSign(HDC to, int n, bool isPressed) {
  LayDeleteSign(to, n, ContextOf(kDeletePicture).get(), isPressed);
}

int PickCount() { return int(picks.size()); }

bool AddPick(const ChuanShaoSong& song) {
  // PickCount() hasn't grown yet, so with 2 picks the queue must now count at least 3. This
  // catches an append that reported success but added nothing.
  if (!AppendMedia(-1, AsMedleyPart(song)) || GetChuanShaoSongListTotalCount() <= PickCount()) {
    DebugLog("ui/medley", __LINE__, "song %u was refused", unsigned{song.id});
    return false;
  }
  picks.push_back(song);
  return true;
}

void DeletePick(int n) {
  if (n < PickCount() && DeleteSpecifiedSongInChuanShaoList(n)) picks.erase(picks.begin() + n);
}

void QueuePicks() {
  constexpr int kListNotice = 1;
  // The picks are emptied whatever the queue answers; the notice depends on its answer.
  picks.clear();
  if (GenerateChuanShaoManageList() && gBoxType == kMainBox) STBSendInfo(kListNotice, 0);
}

void ChuanShaoClearSongList() {
  DestroyChuanShaoManageList();
  picks.clear();
}

KRPoint MiddleOfPlace(int n) {
  const KMRect place = PlaceOfPick(n);
  return {place.x + place.w / 2, place.y + 30};
}

void AddPickButtons(WindowRecord& view) {
  auto add = [&view](uint32_t command, KRPoint at, const Picture& picture, uint16_t frameFlags, int frames) {
    if (!picture) return;
    const int top = at.y - view.rcWindow.top;
    Hotspot& button = view.Hotspots().emplace_front();
    button.dwID = command;
    button.wFlags = frameFlags;
    button.hBitmap = picture;
    // The frames are stacked, so a button is only as high as one of them.
    button.rcHotspot = {at.x, top, at.x + WidthOf(picture), top + HeightOf(picture) / frames};
  };
  const Picture place = ContextOf(kPlacePicture), sign = ContextOf(kDeletePicture);
  for (int n = 0; n < kMostPicks; ++n) {
    add(kFirstPlaceCommand + uint32_t(n), {PlaceOfPick(n).x, PlaceOfPick(n).y}, place, kStateFrame, 1);
    add(kFirstDeleteCommand + uint32_t(n), DeleteAt(n), sign, kStateFrame | kPressedFrame, 2);
  }
  add(kMakeCommand, kMakeAt, ContextOf(kMakePicture), kStateFrame | kPressedFrame | kStateFrame >> kDisabled,
      3);
}

void DrawPicks(HDC to) {
  constexpr int kNameBelow = 91, kNameWidth = 98;  // up to the next one
  // Made once before the loop, since ContextOf builds a new context at each call.
  const Picture sign = ContextOf(kDeletePicture);
  Canvas canvas(to);
  for (int n = 0; n < PickCount(); ++n) {
    const ChuanShaoSong& song = picks[size_t(n)];
    const KMRect place = PlaceOfPick(n);
    DrawPhoto(to, place, song.singerId);
    LayDeleteSign(to, n, sign.get(), false);
    const TextStyle style = {SongFont(song.mediaType, 0), 14, 0xffd2d2d2};
    canvas.Write(place.x, place.y + kNameBelow, canvas.Shortened(gbk::Field(song.name), style, kNameWidth),
                 style);
  }
  if (PickCount() < kFewestPicks) canvas.Write(60, 446, "不少于3首歌曲才能串烧哦!", {0, 20, 0xfff66507});
}

void UploadPicks() {
  const auto [x, y, width, height] = kPicksPanel;
  GFX3D_Image_Update(gh3DImage[kPicksSlot], ghScrWithOutBGMemDC, x, y, width, height);
}

}  // namespace ktv
