/*
 * Draws one sheet of sample texts in two sizes and two styles, plain and centred in boxes, shows
 * it and passes it to Seen. It holds no expectation of its own and prints the widths of the plain
 * lines.
 */
#include "osd/drawing.h"
#include "osd/nodes.h"
#include "widget/faces.h"
#include "widget/screen.h"
namespace ktv {
TEST(Look, Texts) {
  MemoryDC p = NewOsdPicture(720, 480);
  FillRoundedBox(p.get(), {0, 0, 720, 480}, 0, 0xFFA0C0D0);
  KROsd_ShowPicture(7, std::move(p), 0, 0);
  p = NewOsdPicture(720, 480);
  // The four rounds end at 410, inside the sheet's 480.
  int y = 10;
  for (bool o : {false, true}) for (int size : {24, 32}) {
    int w = DrawOsdText(p.get(), 10, y + 10, "音量 12 静音 下一首：月亮", {size, 0xFFFFD200, 0, o});
    printf("%d %d\n", size, w);
    y += size + 22;
    FillRoundedBox(p.get(), {20, y, 600, size + 16}, 20, kOsdBoxColour);
    DrawCentredOsdText(p.get(), {20, y, 600, size + 16}, "音量 12 静音 gypsy 下一首：月亮下一首：月亮下一首：月亮下一首：月亮", {size, 0xFFFFFFFF, 0, o});
    y += size + 22;
  }
  KROsd_ShowPicture(8, std::move(p), 0, 0);
  ComposeOsd();
  Seen("tv"[0] ? 1 : 1, "texts");
}
}
