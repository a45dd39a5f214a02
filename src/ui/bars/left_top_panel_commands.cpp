// Where the tabs of the top bar lead, who may go there, and the way back to the first page.

#include <cstring>
#include <string>

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/cloud/statistics.h"
#include "ktv/net/query.h"
#include "ui/bars/labels.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/panels.h"
#include "ui/home/first_page.h"
#include "ui/keyboards/song_filter.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/users/users.h"
#include "ui/window/background.h"
#include "ui/window/hotspots.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/registry.h"
#include "ui/window/service_slots.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// ---- Opening a section's page

enum class Visit {
  kOpened,    // the statistics hear of it
  kComplete,  // nothing more is to be done
  kRefused,   // the old section stays current
};

// Holds the label by reference, so a Section must not outlive the list in OpenTab that it points
// into.
struct Section {
  const Label& label;
  int number;  // of the tab, from 1
  int before;  // section that the guest leaves
};

// Lets a section show its reason and refuse in a single return; OpenTab then makes the old tab
// current again.
Visit Refuse(const char* why, int kind = kFailure) {
  KRMessageBox(why, kind);
  return Visit::kRefused;
}

struct SectionPage {
  int view;
  uint32_t module = 0, top = 0;
  std::string_view caption = {};
  bool standsAlone = false;  // the page does not need to know its section
  bool blursAgain = false;
};

// Switches to the page and turns the result into a Visit. The flag is read before SwitchView
// because the beforeCreate hook sets it to 1; read later, no visit would count as the first.
Visit OpenSection(const Section& section, const SectionPage& page) {
  const bool isFirst = gnLabelViewFlag == 0;
  if (isFirst || page.blursAgain) gnLabelViewEffect = 1;
  Opening how;
  how.module = page.module;
  how.top = page.top;
  // Pages count sections from 0 and tabs from 1, so tab 3 is mode 2.
  how.mode = page.standsAlone ? 0 : section.number - 1;
  how.show = int32_t(SHOWNEXTANDPROCPAGE | (page.standsAlone ? 56 : 0));
  how.blur = isFirst;
  how.beforeCreate = [](WindowRecord&) {
    gnLabelViewFlag = 1;
    ForgetModule();
  };
  // The hook captures page by reference, and callers pass a temporary, so it must not be kept
  // beyond this call.
  how.afterCreate = [&page](WindowRecord&) {
    AddModuleDataToChain();
    if (page.caption.empty())
      gLeftTopPanel.Draw();
    else
      UpdateLeftTopSurface(page.caption);
  };
  // On failure the user page is kept and the bar is not shown anew.
  if (!SwitchView(page.view, how)) return Visit::kRefused;
  ForgetUserPage();
  gLeftTopPanel.Show();
  // kComplete makes OpenTab skip CountVisit for pages that stand alone.
  return page.standsAlone ? Visit::kComplete : Visit::kOpened;
}

// ---- The sections

const char* const kOnlyMainBox = "从机顶盒不支持此功能";

Visit OpenFilms(const Section& section) {
  return OpenSection(
      section, {.view = kMovieHomeView, .top = kMovieFirstPage, .caption = "电影首页", .blursAgain = true});
}

// The page stays, and shows what it has for this section.
Visit StayOnPage(const Section& section) {
  // Without a page there is nothing to initialize, and the old tab comes back.
  if (!gpCurClientView) return Visit::kRefused;
  WindowRecord& page = *gpCurClientView;
  AddModuleDataToChain();
  gLeftTopPanel.Draw();
  page.Initialize(section.number - 1);
  page.Draw();
  page.Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE));
  return Visit::kOpened;
}

// A label named as films goes to the film page whatever its type says. If a label page is already
// open it is only filled anew; otherwise one is opened.
Visit OpenModules(const Section& section) {
  if (section.label.Name() == "电影") return OpenFilms(section);
  if (ModuleOf(gpCurClientView) == kLabelPage) return StayOnPage(section);
  return OpenSection(section, {.view = kLabelView});
}

Visit OpenActivities(const Section& section) {
  if (gBoxType == kClientBox) return Refuse(kOnlyMainBox);
  if (gnVerIsTamsel)
    return OpenSection(section, {.view = kOffersView, .module = kOffersPage, .standsAlone = true});
  // An empty answer is reported as a timeout; a first value other than 1 means that the venue
  // lacks the service.
  auto right =
      Query<int32_t>(Ask::kInternet, CommandText("GetKavimorServiceOauth roomip:%s\r\n\r\n", m_szMyIP));
  if (right.empty()) return Refuse("网络超时!");
  if (right[0] != 1) return Refuse("不支持此功能!");
  return OpenSection(section, {.view = kActivityView});
}

Visit OpenLiveSharing(const Section& section) {
  constexpr int kAllowed = 2;
  if (gBoxType == kClientBox) return Refuse(kOnlyMainBox);
  const int right =
      QueryStatus(Ask::kCloudSongs, CommandText("GetStbLiveSeedingCanUseService Ip:%s\r\n\r\n", m_szMyIP))
          .value;
  // Below 1 is reported as a network error, 1 as a missing permission, and only 2 opens the page.
  if (right < 1) return Refuse("网络错误");
  if (right != kAllowed) return Refuse("没有权限");
  return OpenSection(section, {.view = kLiveSharingView});
}

Visit OpenRecordings(const Section& section) {
  if (!gszRecordSvrIP[0]) return Refuse("没有配置录音服务器");
  return OpenSection(section, {.view = CLIENTVIEW_MYKSONG});
}

Visit OpenPartnerSongs(const Section& section) {
  if (gBoxType == kClientBox) return Refuse(kOnlyMainBox);
  if (strlen(gDamSongSrvIp) <= 6) return Refuse("没有配置Dam主控服务器");
  return OpenSection(
      section,
      {.view = kUserShowSongView2, .module = kPartnerSongsPage, .caption = "精密评分", .standsAlone = true});
}

// ---- Drinks

// While a login is open the tab stays chosen; closing it gives the old section back.
Visit WaitForLogin(const Section& section) {
  // kComplete keeps OpenTab from restoring the old tab now; the saved number is what is left to
  // return to.
  gnSaveOldLabel = section.before;
  return Visit::kComplete;
}

Visit OpenPartnerMenu(const Section& section) {
  ClearTovelRecipeTypeNo();
  BeginAtChannels({});
  return OpenSection(section, {.view = kDrinkRecipeView, .caption = "酒水"});
}

Visit AskPartnerStaffToLogIn(const Section& section) {
  // The label is copied because the login answers after OpenTab has returned, when a reference
  // into its list may no longer hold.
  OpenPartnerLogin(kLoginForPartnerDrinksPopUp, [label = section.label, tab = section.number](
                                                    const std::string& number, const std::string& password) {
    gpTovelStaff = GetTovelStaff(0, number, password);
    if (!gpTovelStaff) return;
    if (!gpTovelStaff->MayOrder()) return KRMessageBox("该员工无点单权限", kNotice);
    gnSaveOldLabel = -1;
    // The tab has been current since the login opened, so it also stands as the section before.
    OpenPartnerMenu({label, tab, tab});
  });
  return WaitForLogin(section);
}

// Unlike WaitForLogin, this gives the old tab back at once. The button is remembered as a command:
// for tab 3 it is 0x91000101 + 2 = 0x91000103, the same code that a press on that tab sends.
Visit WaitForCard(const Section& section) {
  gnCurLable = section.before;
  gnSaveOldLabel = section.before;
  KRMessageBox("请刷员工卡...", kPrompt);
  gnTovelLastButtonID =
      int(kFirstTab) + section.number - 1;  // a message that the prompt replaces would clear it
  gnTovelDrinkEnterLeft = 1;
  return Visit::kComplete;
}

Visit OpenPartnerDrinks(const Section& section) {
  constexpr int kByCard = 1;
  if (!isSurportDrink()) return Refuse("不支持酒水!");
  gnDrinkAccessType = 1;
  // Staff from an earlier visit must not carry over into this one, so they are dropped before the
  // checks.
  gpTovelStaff.reset();
  if (GetTovelPointCheckType()) {
    // Without a card check the staff member types number and password; with one, a card already
    // read is used, and an empty number leads to the prompt.
    if (GetTovelCheckType() != kByCard) return AskPartnerStaffToLogIn(section);
    const std::string card = GetTovelCardIdNo();
    if (card.empty()) return WaitForCard(section);
    gpTovelStaff = GetTovelStaff(kByCard, card, "");
    if (!gpTovelStaff) return Refuse("未获取到员工信息", kNotice);
    if (!gpTovelStaff->MayOrder()) return Refuse("该员工无点单权限", kNotice);
  }
  return OpenPartnerMenu(section);
}

Visit OpenStaffDrinks(const Section& section) {
  gnDrinkAccessType = 1;
  if (giShowPassWord & kLoginToOrder) {
    OpenStaffLogin(kStaffLoginPopUp);
    return WaitForLogin(section);
  }
  return OpenSection(section, {.view = CLIENTVIEW_NEWDRINKCHANNEL, .caption = section.label.Name()});
}

Visit OpenDrinks(const Section& section) {
  const uint32_t page = ModuleOf(gpCurClientView);
  // Only codes whose low 20 bits are zero count as drinks pages here; others within the range
  // don't block the tab.
  if (page >= kDrinkMainPage && page <= kDrinkOtherRoomPage && (page & 0xfffff) == 0) {
    KRSecondaryMessageBox("正在进行酒水点击\n", kFailure);
    return Visit::kRefused;
  }
  // Comes after the check above, so that an order in progress keeps its state.
  ForgetDrinksVisit();
  if (GetTovelServer() == 1) return OpenPartnerDrinks(section);
  if (gnDrinkUiType == 2) return OpenStaffDrinks(section);
  return OpenSection(
      section, {.view = CLIENTVIEW_DRINKTYPENEW, .top = kDrinkTypeExPage, .caption = section.label.Name()});
}

// ---- The table, by LabelType

struct SectionRow {
  Visit (*open)(const Section&);
  const char* button;  // its code in the statistics
};
// Indexed directly by label.record.type, so the rows must stay in the order of LabelType. A type
// past the last row falls to kUnknownSection.
constexpr SectionRow kSections[] = {
    {OpenModules, ""},               // kModuleLabel
    {OpenActivities, ""},            // kActivityLabel
    {OpenFilms, ""},                 // kFilmLabel
    {OpenLiveSharing, ""},           // kLiveLabel
    {OpenModules, ""},               // kPlainModuleLabel
    {OpenRecordings, "A100000038"},  // kRecordingLabel
    {OpenPartnerSongs, ""},          // kPartnerSongLabel
    {OpenDrinks, "A100000034"},      // kDrinkLabel
};
constexpr SectionRow kUnknownSection = {StayOnPage, ""};

// Module labels other than films are not recorded here at all. Film labels are saved but not added
// to the chain; the remaining types get both.
void CountVisit(const Label& label, const SectionRow& row) {
  if (label.record.type == kModuleLabel && !label.IsFilms()) return;
  SaveModuleData(1, 1, 1, int(label.record.id), row.button);
  if (!label.IsFilms()) AddModuleDataToChain();
}

void OpenTab(int number, uint32_t command) {
  const LabelList labels = ActiveLabels();
  // Tabs count from 1, so with five labels 0 and 6 are ignored, as is a press on the current tab.
  if (!labels || number < 1 || size_t(number) > labels->size() || number == gnCurLable) return;
  // A nonzero answer ends the press here, before the current tab has changed.
  if (gServiceSlots.exitGame(&gLeftTopPanel, command)) return;
  ResumeThreadLock();

  const Label& label = (*labels)[size_t(number) - 1];
  const Section section = {label, number, gnCurLable};
  const SectionRow& row =
      label.record.type < std::size(kSections) ? kSections[label.record.type] : kUnknownSection;
  // Set before the page opens, because opening already redraws the bar. The old number lives on in
  // section.before.
  gnCurLable = number;
  gnIsMovieLabelFlag = 0;
  switch (row.open(section)) {
    case Visit::kRefused:
      gnCurLable = section.before;
      break;
    case Visit::kOpened:
      CountVisit(label, row);
      break;
    // The section has already left gnCurLable as it wants it; WaitForCard, for one, has put the
    // old tab back.
    case Visit::kComplete:
      break;
  }
}

}  // namespace

// ---- Home

void ForgetFilters() {
  PageStack.Drop();
  ActorPage.Drop();
  ForgetUserPage();
}

// Tab 0 means that no section is chosen. The filters go before the page is shown; a first page
// that is already open is shown again rather than switched to.
void GoHome() {
  gnCurLable = 0;
  ForgetFilters();
  gnKaraokOffset = 0;
  if (ModuleOf(gpCurClientView) == kMainPage)
    gpCurClientView->Show(nullptr, kShowWhole);
  else if (gpCurClientView)
    SwitchView(kMainView);
}

int LeftTopPanelHandleLBtnUp(WindowRecord& panel, uint32_t id) {
  constexpr int kHomeHint = 3;
  // The saved section is dropped before the pop-up closes, since this press now decides which tab
  // is current.
  gnSaveOldLabel = -1;
  CloseTopMenu();

  // The low byte is the tab's number: 0x91000103 masks to 0x91000100 and gives tab 3, while
  // kBackButton masks to 0x91000000 and falls through.
  if ((id & 0xffffff00) == 0x91000100) {
    OpenTab(int(id & 0xff), id);
    RefreshPanel(panel);
    return 1;
  }
  if (id == kBackButton || id == kHomeButton || id == kLogoButton) {
    // A nonzero answer goes back to the caller unchanged, and the guest stays on the page.
    if (int asks = gServiceSlots.exitGame(&panel, id)) return asks;
    GoHome();
  }
  RefreshPanel(panel);
  return MultiPointPicShow(kHomeHint);
}

}  // namespace ktv
