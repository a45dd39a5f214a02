/*
 * Follows several fingers over the keys of the music maker and checks which notes sound and which
 * keys are held. The second test checks which sound file belongs to a key or pad.
 */
#include "ui/services/music_maker/fingers.h"

#include <gtest/gtest.h>

#include "ui/services/music_maker/players.h"
#include "widget/messages.h"

namespace ktv::music_maker {
namespace {

constexpr int kDown = MSG_LBUTTONDOWN, kMove = MSG_MOUSEMOVE, kUp = MSG_LBUTTONUP;

TEST(Fingers, SoundAKeyOnceEachTimeItGoesDown) {
  struct Step {
    const char* what;
    Touch touch;
    std::vector<int> notes;
    std::set<int> down;
  };
  // The steps share one Fingers, so each starts from the keys that the one before left down. A
  // note sounds when its key was up before: a finger sliding from 7 to 5 is silent while another
  // holds 5.
  const Step steps[] = {
      {"a chord", {{{kDown, 0}, {kDown, 4}, {kDown, 7}}}, {0, 4, 7}, {0, 4, 7}},
      {"it rests", {{{kDown, 0}, {kMove, 4}, {kDown, 7}}}, {}, {0, 4, 7}},
      {"one slides", {{{kDown, 0}, {kMove, 5}, {kDown, 7}}}, {5}, {0, 5, 7}},
      {"onto another's key", {{{kDown, 0}, {kMove, 5}, {kMove, 5}}}, {}, {0, 5}},
      {"one leaves the keys", {{{kMove}, {kMove, 5}}}, {}, {5}},
      {"it comes back", {{{kMove, 2}, {kMove, 5}}}, {2}, {2, 5}},
      {"lifted over a key that is up", {{{kDown, 2}, {kUp, 9}}}, {}, {}},
      {"a tap", {{{kDown, 3}}}, {3}, {3}},
      {"its end", {{{kUp, 3}}}, {}, {}},
      {"the same key under another finger", {{{}, {kDown, 3}}}, {3}, {3}},
      {"stays down", {{{kDown, 8}, {kDown, 3}}}, {8}, {3, 8}},
  };
  Fingers fingers;
  for (const Step& step : steps) {
    EXPECT_EQ(fingers.Apply(step.touch), step.notes) << step.what;
    EXPECT_EQ(fingers.down(), step.down) << step.what;
  }
}

TEST(Samples, BelongToTheirKeysAndPads) {
  // Keys count in semitones from A1, and the offset is added: 1 and 12 make 13, which is A#2. The
  // pads, from 0x101 here, keep their sample whatever the offset.
  for (auto [note, offset, name] : {std::tuple{0, 0, "A1.wav"},
                                    {3, 0, "C2.wav"},
                                    {1, 12, "A#2.wav"},
                                    {31, 24, "E6.wav"},
                                    {0x101, 24, "cymbals1.wav"},
                                    {0x106, 0, "drum1.wav"},
                                    {0x10f, 12, "drum5.wav"}})
    EXPECT_EQ(SampleName(SampleOf(note, offset)), name);
}

}  // namespace
}  // namespace ktv::music_maker
