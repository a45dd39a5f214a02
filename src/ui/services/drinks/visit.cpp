#include "ui/services/drinks/visit.h"

#include <vector>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ui/keyboards/keyboard_menus.h"
#include "ui/window/registry.h"
#include "ui/window/surroundings.h"

namespace ktv {

SharedInt gnDrinkAccessType{0}, giShowPassWord{0};
bool gnIsPresent = false, gnIsOtherRoom = false;
std::string gszOtherRoomIP, gszOtherRoomName;
char gszUserName[22] = {}, gszUserSerialNO[16] = {};
bool bIsStaffCard = false;
int gnStaffPermissions = 0;
int gnRecipeChannelsID = 0, gnRecipeTypeID = 0;

namespace {

constexpr int32_t kShowList = int32_t(SHOWNEXTANDPROCPAGE);

std::vector<DrinkBackInfo> gDrinkToBackInfo(1);  // never empty; the last is the current page's

void ForgetLevels() { gDrinkToBackInfo.assign(1, {kDrinkMainView}); }

}  // namespace

// ---- Levels

DrinkBackInfo& CurrentLevel() { return gDrinkToBackInfo.back(); }

const char* PathAbove() { return gDrinkToBackInfo.size() > 1 ? gDrinkToBackInfo.end()[-2].szNavigation : ""; }

std::string PathWith(std::string_view name) {
  return std::string(CurrentLevel().szNavigation).append(" > ").append(name);
}

void EnterLevel(WindowRecord& view) {
  CurrentLevel().nViewIndex = view.dwIndex;
  view.lCurData = CurrentLevel().lCurData;
  if (!CurrentLevel().caption.empty()) UpdateLeftTopSurface(CurrentLevel().caption);
}

void EnterFirstLevel(WindowRecord& view) {
  gDrinkToBackInfo.resize(1);
  EnterLevel(view);
}

void BeginAtChannels(std::string_view pathAbove) {
  ForgetLevels();
  gbk::Copy(CurrentLevel().szNavigation, pathAbove);
  gDrinkToBackInfo.emplace_back();
}

size_t LevelsAbove() { return gDrinkToBackInfo.size() - 1; }

void SetPath(WindowRecord& view, std::string_view path) {
  view.SetText(path);
  gNavigationView.Initialize(intptr_t(view.czNavigation));
}

void GoDeeper(int view, std::string_view path, Opening how) {
  DrinkBackInfo next = {view};
  gbk::Copy(next.szNavigation, path);
  const WindowRecord* left = gpCurClientView;  // not of this visit when a member's card opens the drinks
  if (left && left->dwIndex == CurrentLevel().nViewIndex) {
    CurrentLevel().lCurData = left->lCurData;
    CurrentLevel().caption = gLeftTopPanel.czNavigation;
  }
  gDrinkToBackInfo.push_back(next);
  if (how.show == kShowWhole) how.show = kShowList;
  SwitchView(view, how);
}

void GoBack(WindowRecord&, int) {
  if (LevelsAbove() == 0) return void(SwitchView(kMainView));
  gDrinkToBackInfo.pop_back();
  SwitchView(CurrentLevel().nViewIndex, {.show = kShowList});
}

bool BeganAtChannels() { return gnDrinkUiType == 2 && gnDrinkAccessType; }

// ---- The login

StaffId LoggedInStaff() { return {gszUserSerialNO, bIsStaffCard}; }

void LogIn(const StaffId& staff, int rights) {
  struct Name {
    char text[64];
  };
  gbk::Copy(gszUserSerialNO, staff.number);
  bIsStaffCard = staff.isCard;
  gnStaffPermissions = rights;
  const auto names = Query<Name>(Ask::kBusiness, CommandText("GetStaffName StaffNo:%s Sign:%d\r\n\r\n",
                                                             staff.number.c_str(), staff.isCard));
  gbk::Copy(gszUserName, names.empty() ? std::string_view(staff.number) : gbk::Field(names[0].text));
}

void LogOut() {
  gbk::Copy(gszUserName, "");
  gbk::Copy(gszUserSerialNO, "");
  bIsStaffCard = false;
  gnStaffPermissions = 0;
  EndPresents();
}

void EndPresents() {
  gnIsPresent = gnIsOtherRoom = false;
  gszOtherRoomIP.clear();
  gszOtherRoomName.clear();
}

const char* ServedRoom() { return gnIsOtherRoom ? gszOtherRoomIP.c_str() : m_szMyIP; }

// ---- Ways in

void ForgetDrinksVisit() {
  ForgetLevels();
  LogOut();
  gnDrinkAccessType = 0;
  gnRecipeChannelsID = gnRecipeTypeID = 0;
  gbk::Copy(gczDrinkPinYin, "");
}

void ReopenDrinks() {
  ForgetLevels();
  EndPresents();
  SwitchView(BeganAtChannels() ? CLIENTVIEW_NEWDRINKCHANNEL : kDrinkMainView, {.show = kShowList});
}

}  // namespace ktv
