// Objects stand where their pixels say, whatever is done to them.
#include "gfx3d/stage.h"

namespace ktv {
namespace {

// Draws objects after one change or several and compares chosen pixels with the colours that
// should stand there. Most looks come from a table: the object is placed, changed by the entry's
// function, drawn and shown, and then its spots are checked. The actor's picture has a red, green,
// blue and white quarter, so a pixel tells which corner it came from. Later tests cover blending,
// strings, clipping, changes spread over frames and the pieces a frame begins with.
struct Spot {
  int x, y;
  uint32_t colour;
};

struct Look {
  const char* name;
  // Runs after the object is placed and before it is drawn; it captures nothing.
  void (*change)(GFX3D_Object* object);
  std::vector<Spot> spots;
};

// The object is 200 x 100 pixels and stands at 300, 200.
const Look kLooks[] = {
    {"placed",
     [](GFX3D_Object*) {},
     {{299, 200, kBlack},
      {300, 200, kRed},
      {300, 199, kBlack},
      {499, 200, kGreen},
      {500, 200, kBlack},
      {300, 299, kBlue},
      {300, 300, kBlack},
      {499, 299, kWhite},
      {399, 249, kRed},
      {400, 250, kWhite}}},
    {"scaled",
     [](GFX3D_Object* o) { GFX3D_Object_Scale(o, 0, 2, 3, 1); },
     {{300, 200, kRed}, {699, 200, kGreen}, {700, 200, kBlack}, {300, 499, kBlue}, {300, 500, kBlack}}},
    {"scaled about its centre",
     [](GFX3D_Object* o) {
       GFX3D_Object_Scale(o, 0, 2, 2, 1);
       // Turns by nothing and only shifts the origin by half the doubled size: 300 - 200 and 200 -
       // 100 put the corner at 100, 100.
       GFX3D_Object_Rotate(o, 0, 0, 0, 0, -200, -100);
     },
     {{100, 100, kRed}, {99, 100, kBlack}, {499, 100, kGreen}, {500, 100, kBlack}, {100, 299, kBlue}}},
    {"turned",
     [](GFX3D_Object* o) { GFX3D_Object_Rotate(o, 0, 0, 0, 90); },  // against the clock
     {{351, 151, kGreen}, {448, 151, kWhite}, {351, 348, kRed}, {448, 348, kBlue}, {300, 200, kBlack}}},
    {"turned to its back",
     [](GFX3D_Object* o) { GFX3D_Object_Rotate(o, 0, 0, 180, 0); },
     {{301, 201, kGreen}, {498, 201, kRed}, {301, 298, kWhite}}},
    {"faded",
     [](GFX3D_Object* o) { GFX3D_Object_Fade(o, 0, 0.5f); },
     {{300, 200, 0xff800000}, {499, 299, 0xff808080}, {299, 200, kBlack}}},
    {"hidden", [](GFX3D_Object* o) { GFX3D_Object_Fade(o, 0, 0); }, {{300, 200, kBlack}, {450, 290, kBlack}}},
    {"coloured", [](GFX3D_Object* o) { GFX3D_Object_Color(o, 0, 1, 0.5f, 1, 0); }, {{499, 299, 0xff80ff00}}},
    {"mirrored",
     [](GFX3D_Object* o) {
       // The negative width reads the picture from its right edge back to the left, so green comes
       // first.
       KMRect rect = {200, 0, -200, 100};
       GFX3D_Object_Update_Vertices(ghDisplay, o, &rect);
     },
     {{300, 200, kGreen}, {499, 200, kRed}, {299, 200, kBlack}, {500, 200, kBlack}}},
    {"a part of its picture",
     [](GFX3D_Object* o) {
       // The lower right part is white. The object shrinks to these 50 x 50 pixels but keeps its
       // corner at 300, 200.
       KMRect rect = {100, 50, 50, 50};
       GFX3D_Object_Update_Vertices(ghDisplay, o, &rect);
     },
     {{300, 200, kWhite}, {349, 249, kWhite}, {350, 200, kBlack}, {300, 250, kBlack}}},
    {"farther away",
     [](GFX3D_Object* o) { GFX3D_Object_Move(o, 0, 540, 310, 2); },  // in the middle, half as large
     {{591, 336, kRed}, {688, 383, kWhite}, {588, 336, kBlack}, {692, 383, kBlack}}},
};

TEST(Objects, StandWhereTheirPixelsSay) {
  for (const Look& look : kLooks) {
    // A new actor for each look, so that no change carries over to the next.
    Actor actor(500, 200, 100);
    GFX3D_Object_Move(actor.object, 0, 300, 200, 0);
    look.change(actor.object);
    GFX3D_Display_Clear3D(ghDisplay);
    GFX3D_Object_Draw3D(actor.object);
    GFX3D_Display_Show(ghDisplay);
    const Seen seen(0, look.name);
    for (const Spot& spot : look.spots)
      ExpectNear(
          seen.At(spot.x, spot.y), spot.colour,
          (std::string(look.name) + " " + std::to_string(spot.x) + "," + std::to_string(spot.y)).c_str());
  }
}

TEST(Objects, FillTheScreenExactlyAndCoverWithHoles) {
  Actor all(500, 1280, 720), front(501, 400, 400);
  Fill(ghScrMemDC1, 0, 0, 400, 400, 0);
  GFX3D_Image_Update(front.image, ghScrMemDC1, 0, 0, 400, 400);  // transparent
  // The left 50 columns become red at half opacity; the others stay transparent.
  Fill(ghScrMemDC1, 0, 0, 50, 400, 0x80ff0000);
  GFX3D_Image_Update(front.image, ghScrMemDC1, 0, 0, 50, 400);
  GFX3D_Display_Clear3D(ghDisplay);
  GFX3D_Object_Draw3D(all.object);
  GFX3D_Object_Draw3D(front.object);  // lies over it
  GFX3D_Object_Move(front.object, 0, 0, 500, -0.00001f);
  // Drawn this way the object replaces what is there, opacity included: 100, 600 becomes 0,
  // although the opaque picture was under it.
  GFX3D_Object_Draw2D(front.object);  // opens it to the video
  GFX3D_GetDisplay();
  const uint32_t* row = PixelsOf(ghScrMemDC, 0, 0);
  // The first drawing of the front object covered this pixel with a transparent one, which has to
  // leave the red as it is.
  EXPECT_EQ(row[100], kRed);
  EXPECT_EQ(row[1279], kGreen);
  EXPECT_EQ(*PixelsOf(ghScrMemDC, 0, 450), kBlue);
  EXPECT_EQ(*PixelsOf(ghScrMemDC, 1279, 719), kWhite);
  EXPECT_EQ(*PixelsOf(ghScrMemDC, 100, 600), 0u);
  EXPECT_EQ(*PixelsOf(ghScrMemDC, 10, 600), 0x80ff0000u);

  // Starts from transparent pixels this time, so the red has no colour beneath it to mix with.
  GFX3D_Display_Clear3D_ForKaraokInit(ghDisplay);
  GFX3D_Object_Draw3D(front.object);  // over nothing but the video: soft edges keep their colour
  GFX3D_GetDisplay();
  EXPECT_EQ(*PixelsOf(ghScrMemDC, 10, 600), 0x80ff0000u);
}

TEST(Objects, StringsShowTheirCharacters) {
  Actor actor(500, 200, 100);
  // Two characters of 36 x 36 pixels, 72 apart: the picture's green and its blue quarter.
  std::vector<GFX3D_Vertex> mesh(8);
  // Where each character begins in the picture, as fractions: the green quarter at the upper
  // right, the blue one at the lower left.
  const float parts[][2] = {{0.5f, 0}, {0, 0.5f}};
  // Upper left, lower left, lower right, upper right: four corners for each character.
  constexpr int corners[][2] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
  for (int i = 0; i < 8; ++i) {
    const auto [right, down] = corners[i % 4];
    // A unit is 360 pixels, so the second character runs from 72 / 360 = 0.2 to 108 / 360 = 0.3.
    mesh[i].x = (i / 4 * 72 + right * 36) / 360.0f;
    // The mesh counts upwards, the screen downwards.
    mesh[i].y = -down * 36 / 360.0f;
    // A tenth of the picture stays well inside one quarter, so a character has a single colour.
    mesh[i].u = parts[i / 4][0] + right * 0.1f;
    mesh[i].v = parts[i / 4][1] + down * 0.1f;
  }
  GFX3D_Object* string = GFX3D_Object_Create(ghDisplay, actor.image, nullptr, kStringMesh, mesh.data(), 8);
  GFX3D_Object_Move(string, 0, 300, 200, 0);  // its origin is the middle of 200 x 100 pixels
  // Strings take no reflection: the pixel at 405, 290, just below the first character, must stay
  // black.
  GFX3D_Object_Reflect(string, 0, 1, 50, 0, 0);
  GFX3D_Display_Clear3D(ghDisplay);
  GFX3D_Object_Draw3D(string);
  GFX3D_Display_Show(ghDisplay);
  const Seen seen(0, "string");
  const Spot spots[] = {{405, 255, kGreen}, {430, 280, kGreen}, {440, 255, kBlack}, {475, 255, kBlue},
                        {505, 283, kBlue},  {510, 255, kBlack}, {405, 290, kBlack}};
  for (const Spot& spot : spots) ExpectNear(seen.At(spot.x, spot.y), spot.colour, "string");

  // Fetches rows 250 to 289 from column 400 on, so 2, 2 in the context is 402, 252 on the screen,
  // inside the green character.
  Get3DViewPixelsToScrMemDC(400, 720 - 290, 40, 40);  // GL counts from the bottom
  ExpectNear(*PixelsOf(ghScrMemDC, 2, 2), kGreen, "an area");
  GFX3D_Object_Destroy(string);
}

TEST(Objects, AreCutToAClearedAreaUntilTheNextFrame) {
  Actor actor(500, 1280, 720);
  // Left, top, width and height: the last pixel inside is 299, 149.
  const KMRect area = {100, 50, 200, 100};
  // The second round sets no area; its clear must have lifted the one from the first.
  for (bool cut : {true, false}) {
    GFX3D_Display_Clear3D_ForKaraokInit(ghDisplay);
    if (cut) GFX3D_Display_ClearAlpha3D(ghDisplay, &area, 1, 0, 0, 1);
    GFX3D_Object_Draw3D(actor.object);
    GFX3D_Display_Show(ghDisplay);
    const Seen seen(0, cut ? "clipped" : nullptr);
    EXPECT_EQ(seen.At(100, 50), kRed);
    EXPECT_EQ(seen.At(299, 149), kRed);
    for (auto [x, y] : {std::pair(99, 50), {100, 49}, {300, 149}, {299, 150}})
      EXPECT_EQ(seen.At(x, y), cut ? kBlack : kRed) << x << "," << y;
  }
}

TEST(Objects, ChangeInStepsFromFrameToFrame) {
  Actor actor(500, 20, 20);
  GFX3D_Object& o = *actor.object;
  // Four steps to 8, so x grows by 2 with each update.
  GFX3D_Object_Move(&o, 4, 8, 0, 0);
  // With -1 the turning has no end: each update adds 90, and 270 is kept as -90.
  GFX3D_Object_Rotate(&o, -1, 0, 0, 90);
  GFX3D_Object_Fade(&o, 2, 0.5f);
  for (auto [x, angle, opacity] : {std::tuple(2.f, 90.f, 0.75f),
                                   {4.f, 180.f, 0.5f},
                                   {6.f, -90.f, 0.5f},
                                   {8.f, 0.f, 0.5f},
                                   {8.f, 90.f, 0.5f}}) {
    GFX3D_Object_Update(&o);
    EXPECT_FLOAT_EQ(o.position.value[0], x);
    EXPECT_FLOAT_EQ(o.rotation.value[2], angle);
    EXPECT_FLOAT_EQ(o.opacity.value[0], opacity);
  }
  // Sets the angle at once and ends the turning, so the next update leaves it at 5.
  GFX3D_Object_Rotate(&o, 0, 0, 0, 5);
  GFX3D_Object_Update(&o);
  EXPECT_FLOAT_EQ(o.rotation.value[2], 5);

  Actor other(501, 40, 40);
  // The object keeps its old image through the first of the two steps, and takes the other one
  // with its size at the second.
  GFX3D_Object_Swap(&o, 2, other.image, &other.image->rect);
  GFX3D_Object_Update(&o);
  EXPECT_EQ(o.image, actor.image);
  GFX3D_Object_Update(&o);
  EXPECT_EQ(o.image, other.image);
  EXPECT_EQ(o.rect.w, 40);
  EXPECT_FLOAT_EQ(o.swap.value[0], 1);
}

// The last digit decides: 147 stands at 140 and 150 at 0, so the six pieces of 10 pixels do not
// overlap.
int Place(int slot) { return slot % 10 * 20; }

// The pieces that a frame begins with, in the places where the windows put them.
TEST(Frames, BeginWithThePiecesOfTheCurrentView) {
  Fill(ghScrMemDC1, 0, 0, 10, 10, kWhite);
  const int slots[] = {75, 147, 148, 149, 150, 301};
  for (int slot : slots) {
    gh3DImage[slot] = GFX3D_Image_Create(ghDisplay, nullptr, 10, 10, slot);
    GFX3D_Image_Update(gh3DImage[slot], ghScrMemDC1, 0, 0, 10, 10);
    gh3DObject[slot] = GFX3D_Object_Create(ghDisplay, gh3DImage[slot]);
    GFX3D_Object_Move(gh3DObject[slot], 0, Place(slot), 0, 0);
  }
  // Shows the frame and writes an x for each slot whose piece is seen, in the order of the list.
  auto drawn = [&slots](const char* wanted) {
    GFX3D_Display_Show(ghDisplay);
    const Seen seen(0);
    std::string found;
    for (int slot : slots) found += seen.At(Place(slot) + 5, 5) == kWhite ? 'x' : '.';
    EXPECT_EQ(found, wanted);
  };
  // Without a hook the background and the four pieces from 147 to 150 are drawn, but not 301.
  GFX3D_Display_Clear3D(ghDisplay);
  drawn("xxxxx.");
  // Of the pieces around the background this leaves 147 and 150.
  gFrameSlots.pieces = [] { return uint32_t(kTopAndBottom); };
  GFX3D_Display_Clear3D(ghDisplay);
  drawn("xx..x.");
  // The sides are 148 and 149, and the game's frame is 301.
  gFrameSlots.pieces = [] { return uint32_t(kSides | kGameFrame); };
  GFX3D_Display_Clear3D(ghDisplay);
  drawn("x.xx.x");
  gFrameSlots = {};
  // Draws the four pieces without the background in slot 75.
  GFX3D_Display_Clear3D_3DMode(ghDisplay, nullptr, 0, 0, 0, 1);
  drawn(".xxxx.");
  GFX3D_Display_Clear3D_OnlyBG(ghDisplay);
  drawn("x.....");
  for (int slot : slots) {
    // The slots are emptied along with the objects, because later frames would draw whatever they
    // still point to.
    GFX3D_Object_Destroy(std::exchange(gh3DObject[slot], nullptr));
    GFX3D_Image_Destroy(std::exchange(gh3DImage[slot], nullptr));
  }
}

}  // namespace
}  // namespace ktv
