#include "ui/services/vip/technicians.h"

#include <string>
#include <string_view>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/net/query.h"
#include "ui/window/message_box.h"
#include "ui/window/registry.h"

namespace ktv {

SharedInt gnVipPower{0};
char szVipStaffNo[20] = {};

namespace {

// Null: the list is empty, or the row isn't in it.
template <typename Record>
Record* Chosen(const WindowRecord& menu) {
  WindowRecord& page = gClientView[kVipSelectView];
  const auto all = page.Records<Record>();
  return size_t(menu.llUserData) < all.size() ? static_cast<Record*>(page.pData.get()) + menu.llUserData
                                              : nullptr;
}

void Redraw(WindowRecord& menu) {
  menu.Draw();
  menu.Show();
}

template <typename Record>
void Call(WindowRecord& menu, Ask whom) {
  constexpr int kTaken = 0, kOnTrial = 3;
  Record* record = Chosen<Record>(menu);
  if (!record) return;
  const Status status =
      QueryStatus(whom, CommandText("Get_CallTechnic STB_IP:%s TechnicSerialNo:%s\r\n\r\n", m_szMyIP,
                                    std::string(gbk::Field(record->serial)).c_str()));
  if (status.answered && status.value == kTaken) gbk::Copy(record->state, "Selected");
  if (status.value == kOnTrial && gbk::Field(record->state) == "Free") gbk::Copy(record->state, "TestWork");
  Redraw(menu);
}

// A reply's text, a line of the message box at a time.
std::string InLines(std::string_view text) {
  constexpr size_t kLine = 16;
  std::string lines;
  while (!text.empty()) {
    const std::string_view line = gbk::Cut(text, kLine);
    if (line.empty()) break;
    if (!lines.empty()) lines += '\t';
    lines += line;
    text.remove_prefix(line.size());
  }
  return lines;
}

}  // namespace

void CallTechnician(WindowRecord& menu, uint32_t) { Call<TechnicianRecord>(menu, Ask::kBusiness); }
void CallTechnicianOfOldList(WindowRecord& menu, uint32_t) { Call<OldTechnicianRecord>(menu, Ask::kVenue); }

void PutTechnicianOnDuty(WindowRecord& menu, uint32_t) {
  struct Reply {
    char text[150];
  };
  if (!(gnVipPower & kMayPutOnDuty)) return KRSecondaryMessageBox("无此权限", kFailure);
  TechnicianRecord* record = Chosen<TechnicianRecord>(menu);
  if (!record) return;
  auto reply = Query<Reply>(
      Ask::kBusiness, CommandText("Technic_CallStageWork Room_IP:%s Technic_CardID: Technic_ID:%d\r\n\r\n",
                                  m_szMyIP, record->id));
  if (reply.empty()) return KRMessageBox("上岗失败", kFailure);
  const std::string_view text = gbk::Field(reply[0].text);
  if (!text.starts_with("上岗成功")) return KRMessageBox(InLines(text), kFailure);
  gbk::Copy(record->state, "Working");
  Redraw(menu);
}

void TakeTechnicianOffDuty(WindowRecord& menu, uint32_t) {
  struct Reply {
    char text[64];
  };
  if (!(gnVipPower & kMayTakeOffDuty)) return KRMessageBox("无此权限", kFailure);
  TechnicianRecord* record = Chosen<TechnicianRecord>(menu);
  if (!record) return;
  auto reply = Query<Reply>(
      Ask::kBusiness, CommandText("Technic_UnWork STB_IP:%s BarGirl_ID:%d\r\n\r\n", m_szMyIP, record->id));
  if (!reply.empty()) return KRSecondaryMessageBox(gbk::Field(reply[0].text), kFailure);
  if (!reply.answered || reply.total != 0) return;
  auto now = Query<TechnicianRecord>(
      Ask::kBusiness,
      CommandText("Get_SearchAllTechnicNew SerialNO:%s Name: PinYin: Sex: Height: Weight: Age: "
                  "Three: STB_IP:%s Telephone:\r\n\r\n",
                  std::string(gbk::Field(record->serial)).c_str(), m_szMyIP));
  if (now.empty()) KRMessageBox("查询佳丽失败!", kFailure);
  gbk::Copy(record->state, now.empty() ? std::string_view("Free") : gbk::Field(now[0].state));
  Redraw(menu);
}

}  // namespace ktv
