/*
 * Decides what each song page asks for, how it behaves and where Back leads. KindOf finds the row
 * for a window's dwModuleID, and callers read its fields or call its functions; a row states only
 * what differs from the defaults in SongKind. The questions build request texts from the page's
 * filter and from globals such as the chosen module and theme, and send nothing themselves. An
 * on-line module's list needs CreateOnlineSongFirstPageModule to have run before, because the path
 * in its request is found there.
 */
#include "ui/songs/pages/song_kinds.h"

#include <algorithm>
#include <iterator>
#include <string_view>

#include "device/command_line.h"
#include "ktv/template.h"
#include "ui/bars/left_top_panel.h"
#include "ui/services/games/game_message.h"
#include "ui/songs/online_module.h"
#include "ui/songs/pages/singer_songs.h"
#include "ui/songs/pages/song_module.h"
#include "ui/songs/pages/song_page.h"
#include "ui/window/background.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/registry.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr int32_t kShowAndPrepare = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole);

// ---- What is asked

std::string VenueSongs(const PageStackRecord& filter, int singer, bool isNew) {
  // Singer 0 sets no bound by singer; Songs passes it when the whole venue is meant.
  return CommandText(
      "New3DSearchFullNameSongs ActorID:%d IsNewSong:%d MediaTypeID:0 LanguageID:%d MediaLength:0 "
      "HeadStroke_Sequence:%s StrokeNum_Sequence:%d Media_SS:%s Length:%d Type_ID:%d STB_IP:%s\r\n\r\n",
      singer, isNew, filter.nLanguageID, StrokesText(filter).c_str(), filter.btStrokeNum,
      LettersText(filter).c_str(), filter.wNameLength, filter.nTypeID, m_szMyIP);
}

// `list` names one of the venue's own: "ModuleID:4".
std::string ListedSongs(const char* command, const std::string& list, const PageStackRecord& filter,
                        bool signs, const std::string& more = "") {
  // The text in `more` lands right behind the address and before the closing empty line, so it
  // must bring its own leading space, as in " TemplateID:5 Ver:1".
  return CommandText(
      "%s %s LanguageID:%d HeadStroke_Sequence:%s StrokeNum_Sequence:%d Media_SS:%s Length:%d "
      "STB_IP:%s%s\r\n\r\n",
      command, list.c_str(), filter.nLanguageID, StrokesText(filter).c_str(), filter.btStrokeNum,
      LettersText(filter, signs).c_str(), filter.wNameLength, m_szMyIP, more.c_str());
}

std::string ChosenModule() { return "ModuleID:" + std::to_string(gnCurSongModuleID); }

// The filter has no place in this request, so what the guest typed does not narrow an on-line
// list. Without a current module the text is empty and nothing is asked.
std::string OnlineSongs() {
  const auto module = CurrentOnlineModule();
  if (!module) return {};
  return CommandText("GetOnlineCustomSongInfo ModuleID:%d FilePath:%s STBIP:%s\r\n\r\n", module->nSubModuleID,
                     OnlineSongsFile().c_str(), m_szMyIP);
}

// Of the chosen module, or of the whole venue.
std::string Songs(const PageStackRecord& filter, bool isNew) {
  // The order of the tests matters. Without a module the whole venue is searched; a chosen theme
  // goes before the on-line list, unless gnNewModuleType is set; and the page of new songs never
  // takes the on-line list but asks by ModuleID.
  if (gnCurSongModuleID < 1) return VenueSongs(filter, 0, isNew);
  if (gnThemeSelectID >= 1 && !gnNewModuleType)
    return ListedSongs("GetSelectedTemplateFullNameNewCustomSong", ChosenModule(), filter, true,
                       CommandText(" TemplateID:%d Ver:%d", int(gnThemeSelectID), 1));
  if (IsOnlineModule() && !isNew) return OnlineSongs();
  return ListedSongs("GetFullNameNewCustomSong", ChosenModule(), filter, true);
}

// A chosen module goes before the theme's own type of songs. Unlike in Songs, the letters are made
// with `signs` false in both requests.
std::string SongsOfTheme(const PageStackRecord& filter, intptr_t) {
  if (gnCurSongModuleID >= 1) return ListedSongs("GetFullNameCustomSong", ChosenModule(), filter, false);
  return ListedSongs("GetFullNameNewMediaTypeMediaInfo", "MediaTypeID:" + std::to_string(gnCurThemeSongType),
                     filter, false);
}

// On this page the filter's nSelectID holds the singer, so typed letters and strokes narrow the
// songs of that singer.
std::string SongsOfSinger(const PageStackRecord& filter, intptr_t) {
  return VenueSongs(filter, filter.nSelectID, false);
}

std::string SongsOfLibrary(const PageStackRecord&, intptr_t) {
  return CommandText("New3D_Get_FullNameMyLibMedias Mobile_NO:%s\r\n\r\n", szMyLibNO);
}

std::string SongsOfGame(const PageStackRecord&, intptr_t file) {
  // The number is really a pointer to the opener's text, which must still be there when the
  // question is made; 0 counts as an empty name.
  const std::string_view name = file ? reinterpret_cast<const char*>(file) : "";
  // The name is set behind a fixed folder, so it must be a bare file name. One such as "..\a.txt"
  // gives an empty text, and nothing is asked.
  if (name.find("..") != name.npos || name.find_first_of("/\\") != name.npos) return {};
  return CommandText("GetGameSongInfo SongInfoTxt:D:\\kavimor\\game\\g2\\%s STBIP:%s\r\n\r\n",
                     std::string(name).c_str(), m_szMyIP);
}

std::string SongsOfOwnServer(const PageStackRecord& filter, intptr_t) {
  return CommandText("GetMediaInfo Search:%s \r\n\r\n", TypedCodes(filter).c_str());
}

// ---- The ways back

void LeaveTheme(WindowRecord&) {
  gnISCustomPageID ? SwitchView(kCustomThemeView, {.show = kShowAndPrepare}) : SwitchView(CLIENTVIEW_Theme);
}

std::optional<PageSong> SongAmongPartners(const WindowRecord& view, int64_t index) {
  // The list copies the page's records, so a single song costs a copy of them all.
  const SongList songs(view, kPartnerSong);
  if (!songs.Has(int(index))) return {};
  const SongCell cell = songs.Cell(int(index));
  PageSong found;
  // Fonts count in threes, and the number of the three goes into the upper four bits: font 2 gives
  // 0, font 5 gives 1 << 4 = 16.
  found.mediaType = uint8_t(cell.font / 3 << 4);
  found.name = cell.name;
  found.singer = cell.singers;
  return found;
}

void LeavePartner(WindowRecord&) { SwitchView(kMainView, {.show = kShowAndPrepare}); }

void LeaveGame(WindowRecord&) {
  KRMessageBox("正在加载资源，请稍候~", kNotice);
  UpdateLeftTopSurface("大冒险");
  // keepPopUp lets the notice stay up during the switch, so CloseTopMenu has to come after it.
  // Labels count from 1 and the mode from 0: label 3 opens mode 2.
  SwitchView(CLIENTVIEW_GAMEINFO, {.module = MODULE_GAME_LEVEL, .mode = gnCurLable - 1, .keepPopUp = true});
  CloseTopMenu();
}

// ---- The rows

const SongKind kKinds[] = {
    {.id = kAllSongsPage,
     .question = [](auto& filter, intptr_t) { return Songs(filter, false); },
     .showsModule = true},
    {.id = kNewSongsPage,
     .question = [](auto& filter, intptr_t) { return Songs(filter, true); },
     .foundLine = [] { return std::string(UserText(0)) + ">>" + UserText(109); }},
    {.id = kThemeSongsPage,
     .question = SongsOfTheme,
     .wayHere = [] { return std::string(gszThemeNavigationName) + " "; },
     .keyboards = kAllKeyboards & ~KEYBOARD_HANDWRITE,
     .leave = LeaveTheme},
    {.id = kSingerSongsPage,
     .question = SongsOfSinger,
     .wayHere = [] { return gszNavigation; },
     .leave = LeaveSongsOfSinger},
    {.id = kLibrarySongsPage,
     .question = SongsOfLibrary,
     .wayHere = [] { return std::string(UserText(55)) + ">>" + szMyLibNO; },
     .keyboards = 0},
    {.id = kUserShowPage,
     .question = SongsOfOwnServer,
     .server = gShowUserSongIp,
     .form = &kUserShowSong,
     .keyboards = KEYBOARD_PINYIN,
     .songAt = SongAmongUserShows},
    {.id = kPartnerSongsPage,
     .question = SongsOfOwnServer,
     .server = gDamSongSrvIp,
     .form = &kPartnerSong,
     .keyboards = KEYBOARD_PINYIN,
     .songAt = SongAmongPartners,
     .hasPreview = false,
     .leave = LeavePartner},
    {.id = MODULE_GAME_SONGS,
     .question = SongsOfGame,
     .keyboards = 0,
     .hasPreview = false,
     .hasHome = false,
     .tap = [](int song) { OpenTopMenu(TOPMENUVIEW_GAMEMSG, {.top = kSingLevel, .mode = song}); },
     .leave = LeaveGame},
};

}  // namespace

// A window whose id has no row gets the first one, the page of all songs, so callers need no test.
// Whatever stands first in the table is therefore the fallback. The reference is to a static row
// and stays valid.
const SongKind& KindOf(const WindowRecord& view) {
  const auto kind =
      std::ranges::find_if(kKinds, [&](const SongKind& row) { return row.id == view.dwModuleID; });
  return kind == std::end(kKinds) ? kKinds[0] : *kind;
}

}  // namespace ktv
