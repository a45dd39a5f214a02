/*
 * Looks up the records behind the rows of two VIP pages and carries out the commands of the
 * details pop-up. A command turns the row in llUserData into a pointer into the page's own
 * records, asks a server and writes the new state straight into that record, then refreshes the
 * pop-up. States change only after an answer, so a request that gets none leaves the record as it
 * was. Putting on duty and taking off duty each test their own bit of gnVipPower before anything
 * is sent.
 */
#include "ui/services/vip/technicians.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/net/query.h"
#include "ui/services/vip/vip.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"

namespace ktv {

SharedInt gnVipPower{0};
char szVipStaffNo[20] = {};

namespace {

// A reply's text, a line of the message box at a time.
std::string InLines(std::string_view text) {
  // In bytes: eight two-byte characters fill a line.
  constexpr size_t kLine = 16;
  std::string lines;
  while (!text.empty()) {
    const std::string_view line = gbk::Cut(text, kLine);
    // An empty cut would remove nothing from the text, and the loop would never end.
    if (line.empty()) break;
    if (!lines.empty()) lines += '\t';
    lines += line;
    text.remove_prefix(line.size());
  }
  return lines;
}

void CallChosen(WindowRecord& menu, Ask whom) {
  TechnicianRecord* record = TechnicianAt(menu.llUserData);
  if (!record) return;
  Call(*record, whom);
  RefreshPopUp(menu);
}

// A negative row becomes a huge size_t, so the one comparison refuses both ends. The pointer leads
// into pData and must not be kept beyond a reload of the page, which can replace the records.
template <typename Record>
Record* RecordAt(WindowRecord& page, int64_t row) {
  return size_t(row) < page.Records<Record>().size() ? static_cast<Record*>(page.pData.get()) + row : nullptr;
}

}  // namespace

TechnicianRecord* TechnicianAt(int64_t row) {
  return RecordAt<TechnicianRecord>(gClientView[kVipSelectView], row);
}
const RoomHostessRecord* HostessAt(int64_t row) {
  return RecordAt<RoomHostessRecord>(gClientView[kVipHostessView], row);
}

// Number "1024" gives "1024big.bmp".
std::string PhotoOf(const TechnicianRecord& technician) {
  return std::string(gbk::Field(technician.szSerialNo)) + "big.bmp";
}

void ReloadPage(WindowRecord& view, int kind) {
  view.Initialize(kind);
  view.Draw();
  view.Show();
}

// The one name is sent as both Name and PinYin, so a guest's input may be either. Empty criteria
// stay in the command as bare labels.
Answer<TechnicianRecord> SearchTechnicians(const TechnicianSearch& search) {
  return Query<TechnicianRecord>(
      Ask::kBusiness,
      CommandText("Get_SearchAllTechnicNew SerialNO:%s Name:%s PinYin:%s Sex: Height: Weight: Age: "
                  "Three: STB_IP:%s Telephone:%s\r\n\r\n",
                  search.serial.c_str(), search.name.c_str(), search.name.c_str(), m_szMyIP,
                  search.telephone.c_str()));
}

// Answer 0 makes her "Selected" whatever she was; answer 3 makes her "TestWork" only if she was
// "Free", so a "Working" record keeps its state. Other answers change nothing.
void Call(TechnicianRecord& technician, Ask whom) {
  constexpr int kTaken = 0, kOnTrial = 3;
  const Status status =
      QueryStatus(whom, CommandText("Get_CallTechnic STB_IP:%s TechnicSerialNo:%s\r\n\r\n", m_szMyIP,
                                    std::string(gbk::Field(technician.szSerialNo)).c_str()));
  if (!status.answered) return;
  if (status.value == kTaken) gbk::Copy(technician.szState, "Selected");
  if (status.value == kOnTrial && gbk::Field(technician.szState) == "Free")
    gbk::Copy(technician.szState, "TestWork");
}

ActResult EndWork(int32_t id) {
  return Act(CommandText("Technic_UnWork STB_IP:%s BarGirl_ID:%d\r\n\r\n", m_szMyIP, id));
}

void CallTechnician(WindowRecord& menu, uint32_t) { CallChosen(menu, Ask::kBusiness); }
void CallTechnicianAtDatabase(WindowRecord& menu, uint32_t) { CallChosen(menu, Ask::kVenue); }

void PutTechnicianOnDuty(WindowRecord& menu, uint32_t) {
  if (!(gnVipPower & kMayPutOnDuty)) return KRSecondaryMessageBox("无此权限", kFailure);
  TechnicianRecord* record = TechnicianAt(menu.llUserData);
  if (!record) return;
  // Her id names her here and the card stays empty; CallStageWork sends the same command with the
  // card instead.
  const auto reply = QueryOnce<StageWorkReply>(
      Ask::kBusiness, CommandText("Technic_CallStageWork Room_IP:%s Technic_CardID: Technic_ID:%d\r\n\r\n",
                                  m_szMyIP, record->id));
  if (reply.empty()) return KRMessageBox("上岗失败", kFailure);
  const std::string_view text = gbk::Field(reply[0].Status);
  // Success is known only by how the server's sentence begins. Any other sentence is shown as the
  // reason, broken into short lines.
  if (!text.starts_with("上岗成功")) return KRMessageBox(InLines(text), kFailure);
  gbk::Copy(record->szState, "Working");
  RefreshPopUp(menu);
}

void TakeTechnicianOffDuty(WindowRecord& menu, uint32_t) {
  if (!(gnVipPower & kMayTakeOffDuty)) return KRMessageBox("无此权限", kFailure);
  TechnicianRecord* record = TechnicianAt(menu.llUserData);
  if (!record) return;
  const ActResult end = EndWork(record->id);
  if (!end.reason.empty()) return KRSecondaryMessageBox(end.reason, kFailure);
  if (!end.done()) return KRMessageBox("查询佳丽失败!", kFailure);
  // Without a number the server names everybody.
  const std::string serial(gbk::Field(record->szSerialNo));
  // Ending the work doesn't tell her new state, so it is asked for separately.
  const auto now = SearchTechnicians({.serial = serial});
  const auto hers = std::find_if(now.begin(), now.end(), [&](const TechnicianRecord& named) {
    return !serial.empty() || named.id == record->id;
  });
  const bool isFound = hers != now.end();
  // An answer that doesn't name her counts as "Free"; without an answer the old state stays.
  if (now.answered) gbk::Copy(record->szState, isFound ? gbk::Field(hers->szState) : "Free");
  isFound ? RefreshPopUp(menu) : KRMessageBox("查询佳丽失败!", kFailure);
}

}  // namespace ktv
