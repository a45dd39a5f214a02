// Guests tell who of the recording community they are: they choose among those who are logged in on this
// box, log in, or register.

#include <algorithm>
#include <cstring>
#include <initializer_list>
#include <utility>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/md5.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/users.h"
#include "ui/bars/room_recordings.h"
#include "ui/keyboards/spelling_keyboard.h"
#include "ui/lists/list_pages.h"
#include "ui/lists/picture_store.h"
#include "ui/services/users/community_skin.h"
#include "ui/services/users/users.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv {

using namespace users;

namespace {

constexpr int kLeft = 300, kTop = 88, kLongestField = 20, kNoFocus = -1, kReadingMs = 1000;
constexpr size_t kShortestField = 6;

enum Field : int { kAccount, kNickname, kPassword, kPasswordAgain, kFields };
struct Form {
  const FormPlaces& places;
  Field fields[kFields];
  const char* hints[kFields];
};
constexpr Form kSignIn = {kSignInPlaces, {kAccount, kPassword}, {"请输入用户名", "请输入密码"}};
constexpr Form kRegistration = {
    kRegistrationPlaces,
    {kAccount, kNickname, kPassword, kPasswordAgain},
    {"手机号或邮箱注册", "6-20位英文或数字", "6-20位英文或数字", "请再次输入密码"}};

WindowRecord menu;
char gLoginInfo[kFields][kLongestField + 1];
int focus = kNoFocus;          // place in the form of the field that the keyboard edits
std::vector<KUserInfo> shown;  // as they were drawn: a tap means the user whom the guest sees

const Form* OpenForm() {
  return menu.dwTopID == kCommunitySignInPopUp     ? &kSignIn
         : menu.dwTopID == kCommunityRegisterPopUp ? &kRegistration
                                                   : nullptr;
}
bool IsSecret(Field field) { return field >= kPassword; }
bool ChoosesForPage() { return gnKUserCommandType == kFlowerCommand; }

// ---- Drawing

void TurnUpsideDown(KRBitmap& bitmap) {
  auto row = [&](size_t n) { return static_cast<uint8_t*>(bitmap.bmBits) + n * bitmap.bmPitch; };
  for (size_t n = 0; n < bitmap.bmHeight / 2; ++n)
    std::swap_ranges(row(n), row(n + 1), row(bitmap.bmHeight - 1 - n));
}

// Four bytes, then a BMP whose top row comes first.
PicturePtr FetchPhoto(const std::string& file) {
  constexpr int kHead = 4, kPlaces = 14;
  CommandLine request("GetMasterPhoto");
  for (int n = 1; n <= kPlaces; ++n) request.Add(std::to_string(n), n == 1 ? file : "NULL");
  const Answer<char> reply = Query<char>(Ask::kPictures, request.End());
  const int size = int(reply.size()) - kHead;
  PicturePtr photo(KRImageCreate());
  void* copy = photo && size > 0 ? std::malloc(size_t(size)) : nullptr;
  if (!copy || !KRImageLoadPicFromBuff(photo.get(), memcpy(copy, reply.begin() + kHead, size_t(size)), size))
    return nullptr;
  if (KRBitmap* pixels = PixelsOf(*photo)) TurnUpsideDown(*pixels);
  return photo;
}

void DrawCode(HDC to, const KMRect& box, int entry) {
  LockGuard codes(gLoadQRCodeLock);
  LayScaled(to, box, gQRCodeDcInfo_st[size_t(entry)].pictures[0].dc.get());
}

void DrawCard(HDC to, Canvas& canvas, int card, const KUserInfo& user, int appCode) {
  constexpr uint32_t kBadgeColour = 0xFFD8434E;
  const int left = menu.rcWindow.left, top = menu.rcWindow.top;
  const int x = left + PhotoPlace(card).x, y = top + PhotoPlace(card).y;
  DrawPicture(to, {x, y, kPhotoSide, kPhotoSide}, std::to_string(user.id) + "\\photo\\" + user.photo,
              {kCommunityLoginPopUp}, {.standIn = ghMasterDefaultDC, .fetch = FetchPhoto});
  if (appCode > 0) DrawCode(to, {x + 2, y + 94, 25, 25}, appCode);
  if (!ChoosesForPage()) DrawCross(to, left + BadgePlace(card).x, top + BadgePlace(card).y, kBadgeColour);
  constexpr TextStyle kName = {.size = 20};
  canvas.Write(x, top + 248, user.nickname.empty() ? "无" : canvas.Limited(user.nickname, kName, 12), kName);
}

const KUserInfo* UserOfCard(int card) {
  const size_t index = size_t(menu.lCurData * kCardsAPage + card);
  return index < shown.size() ? &shown[index] : nullptr;
}

void DrawUsers(HDC to, Canvas& canvas) {
  shown = LoggedInKUsers();
  menu.lDBTotal = int32_t(shown.size());
  menu.lCurData = std::min(menu.lCurData, PagesOf(menu) - 1);
  const int appCode = shown.empty() ? 0 : KRInitSoftwareQRCodeImageToDC("移动悦唱屋");
  for (int card = 0; card < kCardsAPage && UserOfCard(card); ++card)
    DrawCard(to, canvas, card, *UserOfCard(card), appCode);
  canvas.WriteCentred(menu.rcWindow.left + 561, menu.rcWindow.top + 358,
                      CommandText("%d/%d", menu.lCurData + 1, PagesOf(menu)), {.size = 20});
}

void DrawForm(HDC to, Canvas& canvas, const Form& form) {
  constexpr TextStyle kValue = {.size = 20, .laidOut = true};
  constexpr TextStyle kTyped = {.size = 20, .colour = 0xFFFFFC00, .laidOut = true};
  constexpr TextStyle kHint = {.size = 18, .colour = 0xFF819BBA, .laidOut = true};
  constexpr uint32_t kClearColour = 0xFF5A6284;
  const int left = menu.rcWindow.left, top = menu.rcWindow.top;
  if (&form == &kSignIn) DrawCode(to, {left + 30, top + 85, 132, 132}, 0);
  for (int n = 0; n < form.places.fields; ++n) {
    const std::string_view typed = gLoginInfo[form.fields[n]];
    const std::string value = IsSecret(form.fields[n]) ? std::string(typed.size(), '*') : std::string(typed);
    const int down = top + form.places.pitch * n, x = left + form.places.text.x,
              y = down + form.places.text.y;
    if (n == focus)
      canvas.Write(x, y, value + "|", kTyped);
    else
      canvas.Write(x, y, value.empty() ? form.hints[n] : value, value.empty() ? kHint : kValue);
    if (!value.empty()) DrawCross(to, left + form.places.clear.x, down + form.places.clear.y, kClearColour);
  }
}

bool IsThere(uint32_t command) {
  const uint32_t kind = ClassOf(command);
  if (kind == kLoginTab || kind == kCloseLogin) return true;
  return (kind == kTurnCards ? kUserCard : kind) == uint32_t(NumberOf(menu.dwTopID));
}

int KSongLoginTopMenuDrawWindow(WindowRecord&, int) {
  const Form* form = OpenForm();
  for (Hotspot& button : menu.Hotspots())
    SetLiveIf(button, IsThere(button.dwID), button.dwID == menu.dwTopID ? kHeld : kNormal);
  KSongLoginBgRecreate(menu.hBGBitmap.get(), form ? &form->places : nullptr, focus);
  const HDC to = BeginPopUp(menu);
  Canvas canvas(to);
  form ? DrawForm(to, canvas, *form) : DrawUsers(to, canvas);
  return 1;
}

// ---- The keyboard

void MoveTo(int top) { menu.rcWindow = {kLeft, top, kLeft + kLoginWidth, top + kLoginHeight}; }

void TakeText(const char* text) {
  gbk::Copy(gLoginInfo[OpenForm()->fields[focus]], text);
  RefreshPopUp(menu);
}

void Edit(int place);

void GoToNextField(const char*) {
  const Form& form = *OpenForm();
  if (focus + 1 < form.places.fields) return Edit(focus + 1);
  if (&form == &kSignIn || gLoginInfo[kPasswordAgain][0]) CloseSpellingKeyboard();
}

void EndEditing() {
  focus = kNoFocus;
  MoveTo(kTop);
}

void Edit(int place) {
  const Field field = OpenForm()->fields[place];
  const SpellingField wanted = {.text = gLoginInfo[field],
                                .most = kLongestField,
                                .english = true,
                                .onlyEnglish = field != kNickname,
                                .ofAccount = true,
                                .isSecret = IsSecret(field),
                                .changed = TakeText,
                                .confirmed = GoToNextField,
                                .closed = EndEditing};
  const bool isOpen = std::exchange(focus, place) != kNoFocus;
  if (OpenForm() == &kRegistration) MoveTo(0);  // so that more of it stays in sight
  menu.Draw();
  menu.Show(nullptr, kShowWhole);
  isOpen ? TypeInto(wanted) : OpenCommunityKeyboard(wanted);
}

void ClearField(int place) {
  explicit_bzero(gLoginInfo[OpenForm()->fields[place]], sizeof gLoginInfo[0]);
  place == focus ? Edit(place) : RefreshPopUp(menu);
}

// ---- Logging in

struct Refusal {
  int code;
  const char* text;
};
void TellRefusal(int code, std::initializer_list<Refusal> known, const char* otherwise) {
  const auto refusal = std::ranges::find(known, code, &Refusal::code);
  KRSecondaryMessageBox(refusal == known.end() ? otherwise : refusal->text, kFailure);
}

void KSongLoginError(int code) {
  TellRefusal(code,
              {{kNoCommunity, "网络连接错误!请检查网络连接!"},
               {-3, "手机号不存在!"},
               {-4, "用户名错误或密码错误!"},
               {-5, "邮箱不正确!"},
               {-6, "密码错误!"},
               {-7, "用户名不存在!"}},
              "登录失败!");
}

void KSongRegisterError(int code) {
  TellRefusal(code, {{-1, "用户名已注册!"}, {-3, "昵称已注册!"}}, "注册失败!");
}

struct Check {
  bool fails;
  const char* text;
};
bool Passes(std::initializer_list<Check> checks) {
  const auto failed = std::ranges::find(checks, true, &Check::fails);
  if (failed != checks.end()) KRSecondaryMessageBox(failed->text, kFailure);
  return failed == checks.end();
}
bool IsShort(Field field) { return strlen(gLoginInfo[field]) < kShortestField; }

std::string PasswordDigest() {
  char digest[33];
  return MD5Digest(gLoginInfo[kPassword], 0, digest);
}

void TellSuccess(const char* text) {
  KRSecondaryMessageBox(text, kSuccess);
  SleepMs(kReadingMs);
}

void EndWithUser() {
  if (ChoosesForPage()) gnKUserCommandType = kFlowerChosen;
  ClosePopUp(menu);
}

void FinishLogin() {
  WipeLoginInfo();
  RefreshPopUp(menu);
  TellSuccess(ChoosesForPage() ? "登录成功!" : "登录成功，请继续点歌。");
  EndWithUser();
}

void SignIn() {
  if (!Passes({{IsShort(kAccount), "用户名不能少于6个字符!"},
               {IsShort(kPassword), "密码不能少于6位!"},
               {IsKUserLoggedIn(gLoginInfo[kAccount]), "亲，您已经登录了哦!"}}))
    return;
  const int result = LogInKUser(gLoginInfo[kAccount], PasswordDigest());
  result == kKUserAccepted ? FinishLogin() : KSongLoginError(result);
}

void Register() {
  if (!Passes({{IsShort(kAccount), "用户名不能少于6个字符!"},
               {IsShort(kNickname), "昵称不能少于6个字符!"},
               {IsShort(kPassword), "密码不能少于6个字符!"},
               {strcmp(gLoginInfo[kPassword], gLoginInfo[kPasswordAgain]) != 0, "确认密码不匹配!"}}))
    return;
  int result = RegisterKUser(gLoginInfo[kAccount], gLoginInfo[kNickname], PasswordDigest());
  if (result != kKUserAccepted) return KSongRegisterError(result);
  TellSuccess("注册成功!");
  result = LogInKUser(gLoginInfo[kAccount], PasswordDigest());
  if (result == kKUserAccepted) return FinishLogin();
  WipeLoginInfo();
  KSongLoginError(result);
}

// ---- Commands

void ChooseUser(const KUserInfo& user) {
  if (user.id == CurrentKUser().id && !ChoosesForPage()) return;
  SetCurrentKUser(user);
  EndWithUser();
}

// The page of his works goes with him, unless the guest came to it from the square.
void DeleteKUserInfoFromList(int32_t id) {
  DeleteKUserInfoFromListByID(id);
  if (gpCurClientView != &gClientView[kMyWorksView] || id != gCurOperateKMasterID) return RefreshPopUp(menu);
  ClosePopUp(menu);
  if (gbk::Cut(gpCurClientView->czNavigation, 2) == gbk::Cut("广场", 2)) return;
  SwitchView(kMainView);
}

void RunFormCommand(const Form& form, int number) {
  if (number <= form.places.fields) return Edit(number - 1);
  if (number == kAppCodeNumber) return KRSecondaryMessageBox("QRCODE:1", kSuccess);
  &form == &kSignIn ? SignIn() : Register();
}

int KSongLoginTopMenuHandleLBtnUp(WindowRecord&, uint32_t command) {
  const int number = NumberOf(command), pages = PagesOf(menu);
  const KUserInfo* user = UserOfCard(number - 1);
  switch (ClassOf(command)) {
    case kLoginTab:
      WipeLoginInfo();
      menu.dwTopID = command;
      RefreshPopUp(menu);
      break;
    case kUserCard:
      if (user) ChooseUser(*user);
      break;
    case kOfSignIn:
    case kOfRegistration:
      RunFormCommand(*OpenForm(), number);
      break;
    case kCloseLogin:
      ClosePopUp(menu);
      break;
    case kClearField:
      ClearField(number - 1);
      break;
    case kLogOutCard:
      if (user && !ChoosesForPage()) DeleteKUserInfoFromList(user->id);
      break;
    case kTurnCards:
      menu.lCurData = (menu.lCurData + (number == 1 ? pages - 1 : 1)) % pages;
      RefreshPopUp(menu);
      break;
  }
  return 1;
}

// The right end of a field and the corner of a card are buttons of their own.
uint32_t CommandAt(uint32_t button, KRPoint at) {
  auto inClass = [&](LoginClass kind) { return (button & ~0xF000u) | kind << 12; };
  const int n = NumberOf(button) - 1;
  const uint32_t kind = ClassOf(button);
  if (kind == kUserCard && at.x > BadgePlace(n).x + 5 && at.y < BadgePlace(n).y + kBadgeSide - 5)
    return inClass(kLogOutCard);
  if (kind != kOfSignIn && kind != kOfRegistration) return button;
  const FormPlaces& form = OpenForm()->places;
  return n < form.fields && at.x > form.clear.x ? inClass(kClearField) : button;
}

void KSongLoginTopMenuLButtonUp(WindowRecord&, uint32_t, int x, int y) {
  const auto button = std::ranges::find(menu.Hotspots(), kPressed, &Hotspot::wState);
  if (button == menu.Hotspots().end()) return;
  button->wState = kNormal;
  menu.Show(&*button);
  const KRPoint at = {x - menu.rcWindow.left, y - menu.rcWindow.top};
  if (Hits(*button, at)) menu.HandleLBtnUp(CommandAt(button->dwID, at));
}

// ---- Its life

void KSongLoginTopMenuDestory(WindowRecord&) {
  WipeLoginInfo();
  shown.clear();
}

void GoOnWithPage() {
  if (gnKUserCommandType.exchange(0) == kFlowerChosen && gpCurClientView)
    gpCurClientView->HandleLBtnUp(kFlowerChosen);
}

void KSongLoginTopMenuCreate(WindowRecord&) {
  if (!menu.pHotspot) MakeLoginSkin(menu);
  if (!menu.hBGBitmap) menu.hBGBitmap = OwnPicture(CreateCompatibleDCEx(nullptr, kLoginWidth, kLoginHeight));
  menu.lPageSize = kCardsAPage;
  EndEditing();
  SetUpPopUp(menu,
             {.place = menu.rcWindow,
              .backdrop = Backdrop::kPlain,
              .staysAgainst = AtAnyStage<kAttractScreen>,
              .closed = GoOnWithPage},
             {.Destroy = KSongLoginTopMenuDestory,
              .LBtnUp = KSongLoginTopMenuLButtonUp,
              .HandleLBtnUp = KSongLoginTopMenuHandleLBtnUp,
              .Draw = KSongLoginTopMenuDrawWindow,
              .Counts = CountsAmong<0xf000, kTurnCards << 12>});
}

}  // namespace

void WipeLoginInfo() { explicit_bzero(gLoginInfo, sizeof gLoginInfo); }

void OpenCommunityLogin(int command) {
  menu.on.Create = KSongLoginTopMenuCreate;
  OpenTopMenu(menu, {.module = kCommunityLoginPopUp,
                     .top = LoggedInKUsers().empty() ? kCommunitySignInPopUp : kCommunityUsersPopUp,
                     .beforeCreate = [command](WindowRecord&) { gnKUserCommandType = command; }});
}

}  // namespace ktv
