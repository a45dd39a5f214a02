// One of the three lists of the boards: pages of rows in a ring, which slide up and down.
#pragma once

#include <optional>

#include "device/krrect.h"
#include "ui/services/red_packets/boards.h"
#include "widget/dc.h"

namespace ktv {

struct BoardLayout;

class BoardList {
 public:
  explicit BoardList(BoardType type);

  const KRRect& Place() const;
  void Fill(Board board);  // on its first page, and nobody is chosen

  // Highlights the user and goes to his page; who is not on the board gets a row behind the last one.
  // 1: that page lies further on, -1: further back, 0: it is the one that was shown.
  int Choose(const RedPacketRank& user);
  bool IsChosen(const RedPacketRank& user) const { return chosen_ && chosen_->id == user.id; }
  const RedPacketRank* UserAt(KRPoint point) const;  // in the rows of the room's list

  int Page() const { return page_; }
  int Pages() const;
  int PageHeight() const;
  void Turn(int pages);

  void Draw(HDC to) const;

  // A slide: from page `from`, with `before` above it and `after` below it, moved down by `offset` pixels.
  void PrepareSlide(int before, int from, int after) const;
  void ShowSlide(int offset) const;

 private:
  int Rows() const;
  int InRing(int page) const;
  void DrawPage(HDC to, int page) const;
  void DrawRedpacketChildInfo(HDC to, int index) const;
  void DrawThumb(HDC to) const;
  void DrawEmpty(HDC to) const;

  const BoardLayout& layout_;
  Board board_;
  std::optional<RedPacketRank> chosen_;
  bool hasExtraRow_ = false;
  int page_ = 0;
};

}  // namespace ktv
