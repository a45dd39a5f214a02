// Room commands of guests' phones: messages, microphones, lights and lyrics.
#include "app/phone_messages.h"

#include <gtest/gtest.h>

#include "app/effect_commands.h"
#include "device/box.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/play_state.h"
#include "ktv/player/phone_microphones.h"
#include "ktv/room/room_state.h"
#include "osd/lyrics.h"

namespace ktv {
namespace {

using Handler = void (*)(intptr_t, intptr_t);
// The text travels as the handler's first integer argument, the way a window message carries it.
// It is only lent for the call: callers pass literals and temporary strings, so a handler must
// neither free the pointer nor keep it.
void Send(Handler handler, const char* text) { handler(reinterpret_cast<intptr_t>(text), 0); }

TEST(PhoneMessages, FieldsEndWhereTheNextOneBegins) {
  // A value runs up to the next known key, not to a blank or a colon. So Addr keeps "x y" and
  // MsgTime keeps "12:30". Type1 and Addr1 have fields of their own and must not overwrite Type
  // and Addr.
  PhoneVoiceMsg m = ParsePhoneMsg(
      "83:MsgType:1 Type:2 ShowTime:5 Addr:x y TextInfo:hello UserName:小雨 UserPic:p UserId:7 "
      "Appid:a AppPic:b MsgTime:12:30 Type1:3 Addr1:z");
  EXPECT_EQ(m.nOriginType, 1);
  EXPECT_EQ(m.nMsgType, 2);
  EXPECT_EQ(m.ShowTime, 5u);
  EXPECT_EQ(m.Addr, "x y");
  EXPECT_EQ(m.TextInfo, "hello");
  EXPECT_EQ(m.UserName, "小雨");
  EXPECT_EQ(m.MsgTime, "12:30");
  EXPECT_EQ(m.nMsgType1, 3);
  EXPECT_EQ(m.Addr1, "z");

  m = ParsePhoneMsg("MsgType:1 Type:2 ShowTime:5 Addr: TextInfo:not read");  // an empty value ends it
  EXPECT_EQ(m.nMsgType, 2);
  EXPECT_EQ(m.TextInfo, "");
  m = ParsePhoneMsg("Type:1 UserName:n TextInfo:all UserPic:that follows");  // keys have an order
  EXPECT_EQ(m.TextInfo, "all UserPic:that follows");
  // The character behind the 254 letters would cross the length limit. It is dropped whole instead
  // of leaving its first byte at the end of the field.
  m = ParsePhoneMsg(" Type:4 Addr:" + std::string(254, 'a') + "影 TextInfo:t");  // no half characters
  EXPECT_EQ(m.Addr, std::string(254, 'a'));
  EXPECT_EQ(ParsePhoneMsg("").nMsgType, kNoPhoneMessage);
}

class RoomCommands : public testing::Test {
 protected:
  RoomCommands() {
    gBoxType = kMainBox;
    gRoom.Opens();
    gnADVideoPlayStates = 3;
  }
};

TEST_F(RoomCommands, LightsAndSoundEffectsHaveOneNumbering) {
  // Both flags start at 1 to show which effect ends the automatic light: type 7 leaves
  // isAutoLightSelected at 1, type 2 clears it.
  gnAutoLight = isAutoLightSelected = 1;
  Send(ChangeLightOrSound, "23:XiaoGuoType:7 ClientID:1");
  // A light's flag is its type plus one, so 7 gives 8 and 2 gives 3.
  EXPECT_EQ(giLightEffectFlags, 8);
  EXPECT_EQ(isAutoLightSelected, 1);
  Send(ChangeLightOrSound, "23:XiaoGuoType:2 ClientID:1");
  EXPECT_EQ(giLightEffectFlags, 3);
  EXPECT_EQ(ComComm_bak, 34);
  EXPECT_EQ(isAutoLightSelected, 0);
  Send(ChangeLightOrSound, "23:XiaoGuoType:12 ClientID:1");
  EXPECT_EQ(giTuneYinXiaoFlags, 3);
  // Type 8 lies between the lights and the sounds, 13 behind the last sound tried and -1 before
  // the lights; the last two texts have no type. None may change the two flags, which both stand
  // at 3 by now.
  for (const char* nothing : {"23:XiaoGuoType:8", "23:XiaoGuoType:13", "23:XiaoGuoType:-1", "23", ""}) {
    Send(ChangeLightOrSound, nothing);
  }
  EXPECT_EQ(giLightEffectFlags, 3);
  EXPECT_EQ(giTuneYinXiaoFlags, 3);
}

TEST_F(RoomCommands, TheMainBoxSwitchesTheLyricsAndClientBoxesFollow) {
  // On the main box 268435456 (2 to the 28th) switches on and 536870912 (2 to the 29th) switches
  // off. A client box gets the same values plus 2. Switching on twice stays on, so the command
  // sets a state and does not toggle it. A value such as 5 changes nothing.
  const struct {
    BoxType box;
    const char* text;
    int before, after;
  } cases[] = {{kMainBox, "56:TransLyric:268435456", 0, 1},
               {kMainBox, "56:TransLyric:268435456", 1, 1},
               {kMainBox, "56:TransLyric:536870912", 1, 0},
               {kMainBox, "56:TransLyric:5", 1, 1},
               {kClientBox, "STBCMD:56: TransLyric:268435458", 0, 1},
               {kClientBox, "STBCMD:56: TransLyric:536870914", 1, 0},
               {kClientBox, "STBCMD:56: TransLyric:268435459", 0, 0}};  // refused
  for (const auto& one : cases) {
    gBoxType = one.box;
    gnUseChangeLyricFlg = one.before;
    Send(SwitchTransliteration, one.text);
    EXPECT_EQ(gnUseChangeLyricFlg, one.after) << one.box << " " << one.text;
  }
}

TEST_F(RoomCommands, APhoneGetsAndGivesBackItsMicrophone) {
  // The address may stand before or behind the type, and each round sends one of these orders.
  // Type 0 takes a microphone and type 1 gives it back. Both rounds expect number 2, which works
  // only if the first round has released it.
  for (std::string fields : {"MobIp:10.0.0.1 Type:", " Type:"}) {
    const std::string address = fields[0] == ' ' ? " MobIp:10.0.0.1" : "";
    Send(ConnectPhoneMicrophone, ("53:" + fields + "0" + address).c_str());
    EXPECT_EQ(KRGetMobileMicOn(2), 1);
    Send(ConnectPhoneMicrophone, ("53:" + fields + "1" + address).c_str());
    EXPECT_EQ(get_active_mobile_mic_count(), 0);
  }
  for (const char* nothing : {"53:MobIp:10.0.0.1", "53:MobIp: Type:0", "53:Type:0", "53"}) {
    Send(ConnectPhoneMicrophone, nothing);
  }
  EXPECT_EQ(get_active_mobile_mic_count(), 0);
}

}  // namespace
}  // namespace ktv
