// A QR code on its white square, and what stands there when there is none.
//
//   code = QrCode::FromAddress(order.picture);  // once, not in Draw: it waits for the network
//   DrawQrBox(to, code, {.place = {x, y, 200, 200}, .notice = {x - 30, y + 124}});
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "platform/board.h"
#include "ui/window/window.h"

namespace ktv {

// Owns its picture; may be made on any thread and handed over. As it is made by default: no server has told
// of a code. The makers give one that is known, and broken when its picture can't be had.
struct QrCode {
  bool isKnown = false;
  Picture picture;

  static QrCode FromAddress(std::string_view address);  // of the network only; PNG, BMP or JPEG
  static QrCode FromBytes(std::span<const char> file);  // PNG, JPEG or a BMP of 32 bits
  static QrCode FromContext(HDC picture);               // a copy; the caller holds its lock
};

enum class QrCorners : uint8_t { kSquare, kSmall, kLarge };  // 4 and 12 pixels

struct QrBox {
  KMRect place;  // x, y, width, height
  QrCorners corners = QrCorners::kLarge;
  std::optional<KRPoint> notice =
      {};  // of "竟然没取到数据?!" and "加载失败,请刷新!"; none: the place stays empty
};

bool DrawQrBox(HDC to, const QrCode& code, const QrBox& box);  // false: there is no picture

}  // namespace ktv
