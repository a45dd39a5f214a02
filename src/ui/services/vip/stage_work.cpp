// A hostess has swiped her card: the business server's answer stands in a message box and on the TV.

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/business.h"
#include "osd/info_bar.h"
#include "ui/services/vip/technicians.h"
#include "ui/services/vip/vip.h"
#include "ui/window/pop_ups/message_box.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

SharedInt UseBarGirlCancelWork{0};

// Steps by whole characters, so that the second byte of one character and the first of the next
// can't pass for a match.
size_t FindText(std::string_view text, std::string_view wanted) {
  for (size_t at = 0; at < text.size(); at += gbk::LengthAt(text, at))
    if (text.substr(at).starts_with(wanted)) return at;
  return text.npos;
}

// npos: it stays one line.
size_t BreakOf(std::string_view line) {
  // Both lengths are in bytes and include the four spaces that StageWorkText puts in front.
  constexpr size_t kLongestLine = 30, kFirstLine = 24;
  if (FindText(line, "佳丽余额不足，现为") != line.npos) return FindText(line, "元");
  if (line.size() <= kLongestLine) return line.npos;
  // Stops at the first character boundary at or after byte 24: four spaces and ten two-byte
  // characters give exactly 24, a single digit among them gives 25.
  size_t at = 0;
  while (at < kFirstLine) at += gbk::LengthAt(line, at);
  return at;
}

void ReloadHostesses() {
  const uint32_t page = ModuleOf(gpCurClientView);
  if (page != kVipSelectPage && page != MODULE_CLIENTVIEW_VIPROOMGIRLVIEW) return;
  CloseTopMenu();
  ReloadPage(*gpCurClientView);
}

}  // namespace

std::string StageWorkText(const StageWorkReply& reply) {
  // With two-byte characters in the labels, full fields come to 58 + 30 + 54 + 54 = 196 bytes,
  // just below this limit.
  constexpr size_t kLongest = 199;
  std::string text = "    " + std::string(gbk::Field(reply.Status));
  if (const size_t at = BreakOf(text); at != text.npos) text.insert(at, "\t   ");
  const auto add = [&](const char* label, std::string_view value) {
    if (!value.empty()) (text += label) += value;
  };
  add("\t    卡号:", gbk::Field(reply.SerialoNo));
  add("\t    卡内余额:", gbk::Field(reply.leftFee));
  add("\t    台票价格:", gbk::Field(reply.StageCash));
  return std::string(gbk::Cut(text, kLongest));
}

int SetUseBarGirlCancelWork(int value) { return UseBarGirlCancelWork = value; }

int CallStageWork(const std::string& card) {
  // Read once, so that the command and the reload after it agree even if the setting changes
  // during the query.
  const bool cancels = UseBarGirlCancelWork != 0;
  const auto reply = QueryOnce<StageWorkReply>(
      Ask::kBusiness,
      CommandText(cancels ? "BarGirlCancelWork Room_IP:%s Technic_CardID:%s Technic_ID:\r\n\r\n"
                          : "Technic_CallStageWork Room_IP:%s Technic_CardID:%s\r\n\r\n",
                  m_szMyIP, card.c_str()));
  if (reply.empty()) return 0;
  const StageWorkReply& work = reply[0];
  // The precisions are the array sizes, as a full field has no room for a closing zero. Of the
  // card number only the length is logged.
  DebugLog("ui/stage_work", __LINE__, "Status:%.50s,SerialoNo:%d characters,leftFee:%.40s,StageCash:%.40s",
           work.Status, int(gbk::Field(work.SerialoNo).size()), work.leftFee, work.StageCash);
  if (cancels) ReloadHostesses();
  const std::string text = StageWorkText(work);
  KRSecondaryMessageBox(text, kSuccess);
  SetInfoBarMessage(text);
  return 1;
}

}  // namespace ktv
