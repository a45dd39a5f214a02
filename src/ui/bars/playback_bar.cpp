/*
 * Runs the bar along the bottom of the screen: which buttons are there, how they are drawn, and
 * what pen and keys do to them. Each draw reads the player's state once into a BarState, and the
 * rule table turns that into hidden and disabled buttons. Drawing fills the shared picture without
 * background; showing composes it with the background and updates the two textures of the 3-D
 * frame. Pen-down pauses the drawing of the page and pen-up resumes it. Changes of queue or song
 * arrive through Follow and end in a refresh.
 */
#include "ui/bars/playback_bar.h"

#include <cstring>

#include "device/gbk.h"
#include "device/lock.h"
#include "gfx3d/display.h"
#include "ktv/cloud/film_service.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/external_player.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/playback.h"
#include "ktv/queue/song_list.h"
#include "ktv/score_state.h"
#include "ui/bars/panels.h"
#include "ui/bars/right_top_panel.h"
#include "ui/bars/song_count.h"
#include "ui/songs/menus/selected_songs.h"
#include "ui/songs/pages/song_view.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/screen_state.h"
#include "ui/window/service_slots.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

std::atomic<uint64_t> gPlaybackBarChanges{0};

namespace {

constexpr KRRect kBar = {0, 610, 1280, 720};
constexpr int kStopped = 1;  // state of the star-slap game

// ---- Which buttons are there, by what plays

struct BarState {
  bool isMainBox = gBoxType == kMainBox;
  bool paused = GetVideoStatus() == 2, muted = GetMuteStatus() == 1;
  bool accompaniment = AudioChannelStatus() == 1;
  // A client box hears of a work, a relay and a phone's video only what kind of video it is.
  bool playsRecording = IsPlayingBack() || (!isMainBox && NowPlays(VIDEO_RECORDPLAY));
  bool records = IsRecording();
  bool canRecord = gszRecordSvrIP[0] != 0;
  bool broadcast = KRGetBroadcastStatus() != 0;
  bool relay = KRGetNetSportEventLiveStatus() != 0 || (!isMainBox && MainBoxPlaysNone());
  bool partnersFilm = PartnersFilmPlays() || (!isMainBox && NowPlays(SONGPLAY_SMMOVIE));
  bool phoneVideo = PhonesVideoPlays() || (!isMainBox && NowPlays(SONGPLAY_MAKEMV));
  bool phonesSong = gnIsMakeMV != 0 || (!isMainBox && GetPlayingMediaType() == SONGPLAY_MAKEMV);
  bool soundEffects = gnSoundEffect != 0;  // their buttons take the place of lights and scores
  bool scores = gIsScoreThread != 0;
  // Covers MODULE_GAME_SONGS and the two codes after it. This counts on unsigned arithmetic, where
  // a lower code wraps to a large number; signed, lower codes would match too.
  bool inGame = ModuleOf(gpCurClientView) - MODULE_GAME_SONGS <= 2;
  bool starSlapRuns = IsStarSlapGame(gpCurClientView) && gServiceSlots.starSlapState() != kStopped;
  int type = WhatPlays().type;

  // What is neither a song of the queue nor an ordinary film can't be changed from here.
  bool IsForeign() const { return partnersFilm || broadcast || playsRecording || phoneVideo; }
  bool HasNoVoice() const {
    return paused || muted || relay || IsForeign() || type == VIDEO_MP3 || type == VIDEO_WAV;
  }
  bool RecordsElsewhere() const { return !isMainBox || relay || broadcast; }
  // Automatic recording counts as no song here, which hides both record buttons.
  bool IsNoSong() const { return gnIsAutoRecord != 0 || type != VIDEO_SONG; }
  bool CantScore() const { return !isMainBox || inGame || type == SONGPLAY_MEDLEY || partnersFilm; }
};

// Hidden and disabled are judged separately, so a button can be both. The lambdas must not capture
// anything, or they would not convert to these pointers. A button without a row stays live and
// enabled.
struct BarRule {
  uint32_t id;
  bool (*hidden)(const BarState&);
  bool (*disabled)(const BarState&);
};
using State = const BarState&;
constexpr auto kNever = [](State) { return false; };

// Vocal and accompaniment, muted and sound, pause and play are pairs with opposite hidden rules,
// so one of each pair shows. While paused, for example, Pause is hidden and Play is there.
constexpr BarRule kRules[] = {
    {BOTTOMPANEL_VOCAL, [](State s) { return s.accompaniment; }, [](State s) { return s.HasNoVoice(); }},
    {BOTTOMPANEL_ACCOMPANY, [](State s) { return !s.accompaniment; }, [](State s) { return s.HasNoVoice(); }},
    {BOTTOMPANEL_GUIDE, [](State) { return true; }, [](State s) { return s.IsForeign(); }},
    {BOTTOMPANEL_MUTED, [](State s) { return !s.muted; }, [](State s) { return s.paused; }},
    {BOTTOMPANEL_SOUND, [](State s) { return s.muted; },
     [](State s) { return s.paused || s.playsRecording; }},
    {BOTTOMPANEL_PAUSE, [](State s) { return s.paused; },
     [](State s) { return s.relay || s.broadcast || s.playsRecording; }},
    {BOTTOMPANEL_PLAY, [](State s) { return !s.paused; },
     [](State s) { return s.broadcast || s.playsRecording; }},
    {BOTTOMPANEL_REPLAY, kNever,
     [](State s) {
       // IsForeign already covers broadcast, recordings, partner films and phone videos; the other
       // terms add cases where the song itself can't begin again.
       return s.relay || s.IsForeign() || s.phonesSong ||
              ((gnDamModleFlag || !s.isMainBox) && s.type == SONGPLAY_DAMSONG) || s.type == VIDEO_GAMERESULT;
     }},
    {BOTTOMPANEL_LIGHT, [](State s) { return s.soundEffects; }, kNever},
    {BOTTOMPANEL_WAITER, kNever, [](State s) { return s.starSlapRuns; }},
    {BOTTOMPANEL_PHONE, kNever, [](State s) { return s.starSlapRuns; }},
    {BOTTOMPANEL_RECORD,
     [](State s) { return (!s.RecordsElsewhere() && s.canRecord && s.records) || s.IsNoSong(); },
     [](State s) {
       // On a main box with a recorder and an ordinary song, Record is enabled until recording
       // starts; then it is hidden and Stop takes its place.
       return s.RecordsElsewhere() || !s.canRecord || s.records || s.phoneVideo || s.partnersFilm;
     }},
    {BOTTOMPANEL_STOPRECORD,
     [](State s) {
       // A client box hides Stop altogether. On a main box without a recorder it is hidden too,
       // and Record stays visible but disabled.
       return !s.isMainBox || (!s.RecordsElsewhere() && (!s.canRecord || !s.records)) || s.IsNoSong();
     },
     [](State s) {
       return s.RecordsElsewhere() || !s.canRecord || !s.records || s.phoneVideo || s.partnersFilm;
     }},
    {BOTTOMPANEL_SCOREOFF, [](State s) { return (s.isMainBox && !s.scores) || s.soundEffects; },
     [](State s) { return s.CantScore() || !s.scores; }},
    {BOTTOMPANEL_SCOREON, [](State s) { return (s.isMainBox && s.scores) || s.soundEffects; },
     [](State s) { return s.CantScore() || s.scores; }},
};

// Seven buttons in one row when the room has sound effects.
struct Span {
  uint32_t id;
  int left;
};
constexpr int kSpanWidth = 90;
// Ten buttons share seven places, since buttons that hide each other have the same left edge.
// Places are 114 apart: Next covers 259 to 349, and after a gap of 24 Pause starts at 373.
constexpr Span kSoundEffectSpans[] = {
    {BOTTOMPANEL_NEXT, 259},   {BOTTOMPANEL_PAUSE, 373}, {BOTTOMPANEL_PLAY, 373},
    {BOTTOMPANEL_REPLAY, 487}, {BOTTOMPANEL_VOCAL, 601}, {BOTTOMPANEL_ACCOMPANY, 601},
    {BOTTOMPANEL_MUTED, 715},  {BOTTOMPANEL_SOUND, 715}, {BOTTOMPANEL_TIAOYIN, 829},
    {BOTTOMPANEL_WAITER, 943},
};

// Each button starts out live and normal, and the rules then only take away, so nothing from the
// previous draw has to be undone. A button under the finger stays pressed unless a rule disables
// it.
void ApplyState(WindowRecord& bar) {
  const BarState state;
  for (Hotspot& button : bar.Hotspots()) {
    if (!IsUnderFinger(bar, button)) button.wState = kNormal;
    button.wFlags |= kLive;
    if (state.soundEffects) {
      for (const Span& span : kSoundEffectSpans) {
        if (span.id != button.dwID) continue;
        // Only the horizontal edges change; top and bottom stay as the skin gave them.
        button.rcHotspot.left = span.left;
        button.rcHotspot.right = span.left + kSpanWidth;
      }
    }
    for (const BarRule& rule : kRules) {
      if (rule.id != button.dwID) continue;
      if (rule.hidden(state)) button.wFlags &= uint16_t(~kLive);
      if (rule.disabled(state)) button.wState = kDisabled;
    }
  }
}

// ---- Drawing

// The bar is two textures of the page's 3-D frame.
void UpdateTextures() {
  // The pieces meet at 850 without overlap: the first is 850 wide, the second 430. Their slots
  // must match the places where the page's frame expects them.
  constexpr int kSplit = 850;
  UpdatePiece(148, {0, kBar.top, kSplit, kBar.bottom});
  UpdatePiece(149, {kSplit, kBar.top, 1280, kBar.bottom});
}

int BottomPanelDrawWindow(WindowRecord& bar, int) {
  if (DeviceHasScreen()) return 1;
  // State comes before drawing, and the song count after the buttons, since it lies on top of one
  // of them.
  ApplyState(bar);
  ShowNoBGModuleHotspot(nullptr, bar);
  KRSelectedSongCountDraw(ghScrWithOutBGMemDC, 0);
  UpdateTextures();
  return 1;
}

bool StarSlapHasScreen() {
  return ModuleOf(gpCurClientView) == kStarSlapPage && gServiceSlots.starSlapShown() == 1;
}

void ComposeBar(WindowRecord& bar, const KRRect& area) {
  if (!ShowsConfessionStars()) {
    ComposePanel(ghScrMemDC, bar, area);
    return;
  }
  // Two layers in a fixed order: first the bar's background with the stars into ghScrMemDC, then
  // the buttons over that result, which the second call reads as its background.
  LayOver(ghScrMemDC, ghScrMemBackgroundDCForConfessForStarPic, bar.hBGBitmap.get(), area);
  LayOver(ghScrMemDC, ghScrWithOutBGMemDC, ghScrMemDC, area);
}

void ShowBar(WindowRecord& bar) {
  ComposeBar(bar, kBar);
  // Over full-screen video only the textures change; the flat picture is composed but not put on
  // the screen.
  if (IsFullScreenVideo()) {
    UpdateTextures();
    return;
  }
  ShowWithPopUps(kBar);
  // Under a pop-up the textures are left alone, and ShowPageAgain then turns to the flat picture
  // as well.
  if (!gpCurTopMenu) UpdateTextures();
  ShowPageAgain();
}

void ShowButton(WindowRecord& bar, const Hotspot& button, int frame) {
  const KRRect place = PlaceOf(bar, button.rcHotspot);
  DrawButtonFrame(bar, button, frame);
  // Drawing the button's frame covers the number on it, so the count has to be written again
  // before composing.
  if (button.dwID == BOTTOMPANEL_SELECTED) KRSelectedSongCountDraw(ghScrWithOutBGMemDC, 0);
  ComposeBar(bar, place);
  UpdateTextures();
  ShowWithPopUps(place);
  if (!gpCurTopMenu && gpCurClientView) gpCurClientView->Show();
}

// Without a button the whole bar is shown. With one, the low byte of code is the frame, so 0x0102
// shows frame 2. A button without a bitmap has nothing to draw and only updates the textures.
void BottomPanelShowWindow(WindowRecord& bar, Hotspot* button, int32_t code) {
  if (DeviceHasScreen() || gnIsLockScreen || StarSlapHasScreen() || ModuleOf(gpCurTopMenu) == kBillSharePopUp)
    return;
  if (!button)
    ShowBar(bar);
  else if (button->hBitmap)
    ShowButton(bar, *button, code & 0xff);
  else
    UpdateTextures();
}

// ---- The pen and the keys

bool OpensPopUp(uint32_t id) {
  return id == BOTTOMPANEL_SELECTED || id == BOTTOMPANEL_WAITER || id == BOTTOMPANEL_LIGHT ||
         id == BOTTOMPANEL_TIAOYIN;
}

void BottomPanelLButtonDown(WindowRecord& bar, uint32_t, int x, int y) {
  if (StarSlapHasScreen()) return;
  if (IsConfessionPage()) nDownToStop = 1;
  // Comes before the search for a button, so a touch between buttons pauses the page too, and the
  // pen-up resumes it in either case.
  StopPageForPanel(bar);
  const Hotspot* button = ButtonAt(bar, x, y);
  if (!button) return;
  const bool opens = OpensPopUp(button->dwID);
  // Ignored presses leave here without PressButtonAt, so the button never looks pressed.
  if (opens && gnTreathIsInUpdata == 1) return;
  if (opens && IsStarSlapGame(gpCurClientView)) gServiceSlots.pauseStarSlap();
  // While the room login is open, nothing may open another pop-up over it, and the phone button is
  // blocked as well.
  if (ModuleOf(gpCurTopMenu) == kLoginForRoomPopUp && (opens || button->dwID == BOTTOMPANEL_PHONE)) return;
  PressButtonAt(bar, x, y);
}

void BottomPanelLButtonUp(WindowRecord& bar, uint32_t, int x, int y) {
  if (StarSlapHasScreen()) return;
  // Undoes what the pen-down set, so that the stars wander on.
  if (IsConfessionPage()) nDownToStop = 0;
  ReleaseButtonAt(bar, x, y);
  ResumeThreadLock();
}

// Keys of the remote, of microphones and of the button panel. 1: the key belongs to the bar.
int BottomPanelKeyPress(WindowRecord& bar, int key) {
  if (gBoxType != kMainBox) return 0;
  FirstPageHold hold;
  int known = 0;
  for (const Hotspot& button : bar.Hotspots()) {
    // Several buttons may share a key code. Hidden and disabled ones are passed over, and the
    // first usable one takes the key. If none is usable the key still counts as known, so 1 is
    // returned without any command.
    if (button.byKeyCode != key) continue;
    known = 1;
    if (!(button.wFlags & kLive) || button.wState == kDisabled) continue;
    bar.HandleLBtnUp(button.dwID);
    break;
  }
  return known;
}

void Follow(WindowRecord&, uint32_t changes) {
  // A change of the queue always refreshes the bar, even when it comes together with a song change
  // that HidesSongChange would hold back.
  const bool follows = changes & kQueueChanged || (changes & kSongChanged && !HidesSongChange());
  if (follows) RefreshPlaybackBar();
}

}  // namespace

// Writes the words in the guest's language straight into the button bitmaps, over the previous
// ones.
void BottomPanelInitHotspotWord() {
  constexpr int BottomPanelWordPosition[] = {237, 78, 77,  106, 238, 76,  60,  74,
                                             73,  79, 236, 280, 290, 327, 322, 323};
  constexpr int kTop = 96, kWidth = 40, kHeight = 20, kBytes = 4, kFrames = 3;
  const TextStyle style = {LanguageFont(1), kHeight, TextColourOnBackground()};
  for (Hotspot& button : gBottomPanel.Hotspots()) {
    // The low byte of the command, less 1, is the index: 1 gives entry 0, text 237. A low byte of
    // 0 wraps to a huge number and is skipped by the range check, as is 17 or more.
    const size_t word = size_t(button.dwID & 0xff) - 1;
    if (word >= std::size(BottomPanelWordPosition) || !button.hBitmap) continue;
    const KRRect& place = button.rcHotspot;
    // Centres the 40 wide word: on a button 90 wide it starts at 25, or at 30 for Next.
    const int x = (place.right - place.left - kWidth) / 2 + (button.dwID == BOTTOMPANEL_NEXT ? 5 : 0);
    // The scratch picture is reused for each button, so a shorter word would otherwise show
    // remains of the one before.
    ClearArea(ghScrMemDC1, {x, kTop, x + kWidth, kTop + kHeight});
    Canvas(ghScrMemDC1)
        .Write(x, kTop, gbk::Cut(UserText(BottomPanelWordPosition[word]), kBytes), style, x + kWidth);
    // Each frame needs its own copy, one button height further down: at a height of 110 the rows
    // are 96, 206 and 316.
    for (int frame = 0; frame < kFrames; ++frame)
      KRBitBlt(button.hBitmap.get(), x, frame * (place.bottom - place.top) + kTop, kWidth, kHeight,
               ghScrMemDC1, x, kTop);
  }
}

void BottomPanelUpdateHotSpotPositon() {
  constexpr std::pair<uint32_t, int> kLeftEdges[] = {{BOTTOMPANEL_TIAOYIN, 462},   {BOTTOMPANEL_VOCAL, 156},
                                                     {BOTTOMPANEL_ACCOMPANY, 156}, {BOTTOMPANEL_GUIDE, 156},
                                                     {BOTTOMPANEL_MUTED, 892},     {BOTTOMPANEL_SOUND, 892},
                                                     {BOTTOMPANEL_PAUSE, 710},     {BOTTOMPANEL_PLAY, 710},
                                                     {BOTTOMPANEL_REPLAY, 280},    {BOTTOMPANEL_LIGHT, 586}};
  for (const auto& [command, left] : kLeftEdges) {
    Hotspot* button = gBottomPanel.Find(command);
    if (!button) continue;
    // The right edge moves first because it needs the old left one; the other way round the shift
    // would be 0. A button from 100 to 190 with the new edge 462 ends at 190 + 362 = 552 and stays
    // 90 wide.
    button->rcHotspot.right += left - button->rcHotspot.left;
    button->rcHotspot.left = left;
  }
}

void BottomPanelCreate() {
  WindowRecord& bar = gBottomPanel;
  // Must be set before LoadPanelSkin, which hands this rectangle to the record it loads the
  // buttons into.
  bar.rcWindow = kBar;
  bar.on.Create = [](WindowRecord&) { BottomPanelCreate(); };
  bar.on.Destroy = [](WindowRecord& bar) { bar.pHotspot.reset(); };
  bar.on.Initialize = [](WindowRecord&, intptr_t, intptr_t, intptr_t) { return 1; };
  bar.on.Press = BottomPanelKeyPress;
  bar.on.LBtnUp = BottomPanelLButtonUp;
  bar.on.LBtnDown = BottomPanelLButtonDown;
  bar.on.HandleLBtnUp = BottomPanelHandleLBtnUp;
  bar.on.Draw = BottomPanelDrawWindow;
  bar.on.Show = BottomPanelShowWindow;
  bar.on.Follow = Follow;
  bar.on.Counts = CountsAmong<~0u, BOTTOMPANEL_NEXT>;  // twice skips two songs
  // The result is not needed: if loading fails, the bar keeps the buttons it already had.
  LoadPanelSkin("BottomPanel.hst", bar);
}

// The survey page keeps the bar from being redrawn, but the top panel is still checked, since its
// climax key can be out of date by itself.
void RefreshPlaybackBar() {
  if (ModuleOf(gpCurClientView) != kSurveyPage) RefreshPanel(gBottomPanel);
  if (ClimaxKeyIsOld()) RefreshTopPanel();
}

void RestartPlaybackBar() {
  FirstPageHold hold;
  gBottomPanel.Initialize();
  RefreshPlaybackBar();
}

// Gives the command to the same handler as the remote's keys, but without looking at kLive or
// wState first.
void PressPlaybackBar(uint32_t command) { gBottomPanel.HandleLBtnUp(command); }

}  // namespace ktv
