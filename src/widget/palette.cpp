// The colour map of a Linux framebuffer. The box's own screens are true colour and have none.

#include <linux/fb.h>
#include <sys/ioctl.h>

#include <algorithm>
#include <vector>

#include "widget/dc.h"
#include "widget/screen_device.h"

namespace ktv {

// While this is -1 the ioctls fail, and the functions here give 0.
int gPaletteDevice = -1;
int fade = 100;

namespace {

// The kernel takes each channel as a list of its own, in 16 bits.
struct ColourMap {
  // `map` points into these vectors, so they are sized before it is filled, and a copied ColourMap
  // would still point at the original's.
  std::vector<uint16_t> channels[3];
  fb_cmap map{};

  ColourMap(int first, size_t count) {
    for (auto& channel : channels) channel.resize(count);
    map.start = static_cast<uint32_t>(first);
    map.len = static_cast<uint32_t>(count);
    map.red = channels[0].data();
    map.green = channels[1].data();
    map.blue = channels[2].data();
  }
};

// The factor 257 spreads 8 bits over 16, so 255 becomes 65535. At a fade of 50, 128 becomes 32896
// and then 16448. The clamp keeps the result within 16 bits.
uint16_t Faded(uint8_t value) { return static_cast<uint16_t>(value * 257 * std::clamp(fade, 0, 100) / 100); }

}  // namespace

int ioctl_getpalette(int first, std::span<RgbEntry> palette) {
  ColourMap colours(first, palette.size());
  if (ioctl(gPaletteDevice, FBIOGETCMAP, &colours.map) != 0) return 0;
  for (size_t i = 0; i < palette.size(); ++i) {
    // The high byte undoes the factor 257 but not the fade: a dimmed map reads back dimmed.
    auto channel = [&](int n) { return static_cast<uint8_t>(colours.channels[n][i] >> 8); };
    palette[i] = {channel(0), channel(1), channel(2)};
  }
  return 1;
}

int ioctl_setpalette(int first, std::span<const RgbEntry> palette) {
  ColourMap colours(first, palette.size());
  for (size_t i = 0; i < palette.size(); ++i) {
    colours.channels[0][i] = Faded(palette[i].r);
    colours.channels[1][i] = Faded(palette[i].g);
    colours.channels[2][i] = Faded(palette[i].b);
  }
  return ioctl(gPaletteDevice, FBIOPUTCMAP, &colours.map) == 0;
}

// Entry i is i in each channel, so colours pass unchanged but for the fade.
int set_directcolor_palette() {
  RgbEntry ramp[256];
  for (int i = 0; i < 256; ++i) ramp[i].r = ramp[i].g = ramp[i].b = static_cast<uint8_t>(i);
  return ioctl_setpalette(0, ramp);
}

int fb_setpalette(ScreenDevice*, int first, std::span<const RgbEntry> palette) {
  return ioctl_setpalette(first, palette);
}

}  // namespace ktv
