// Functions that are called already and not written yet: one line each, in the signature of their header.
// Whoever writes the real function deletes its line.

#include "ktv/advertisements.h"
#include "ktv/audio_song.h"
#include "ktv/downloads.h"
#include "ktv/effect_sounds.h"
#include "ktv/effects_box.h"
#include "ktv/engine.h"
#include "ktv/external_player.h"
#include "ktv/film_service.h"
#include "ktv/http_services.h"
#include "ktv/media_paths.h"
#include "ktv/partner_link.h"
#include "ktv/partner_players.h"
#include "ktv/phone_messages.h"
#include "ktv/playback.h"
#include "ktv/record_play.h"
#include "ktv/selected_singers.h"
#include "ktv/song_image.h"
#include "ktv/song_list.h"
#include "ktv/statistics.h"
#include "osd/game_tools.h"
#include "osd/phone_pictures.h"
#include "ui/greeting_box.h"
#include "ui/labels.h"
#include "ui/left_top_panel.h"
#include "ui/message_box.h"
#include "ui/my_songs.h"
#include "ui/navigation_bar.h"
#include "ui/playback_bar.h"
#include "ui/pop_ups.h"
#include "ui/preview.h"
#include "ui/refresh.h"
#include "ui/registry.h"
#include "ui/right_top_panel.h"
#include "ui/service_slots.h"
#include "ui/singer_cards.h"
#include "ui/song_menus.h"

namespace ktv {

// ktv
SharedInt gIsSonixOnline{0}, gnIsSoNixInMovieMode{0};
int GetTovelServer(std::string*, int*) { return 0; }
std::string GetTovelRoomNo() { return {}; }
std::string GetTovelRoomState() { return {}; }
void SetSoNixMode(const EffectBoxFrame&, int) {}
char gzMovieAppID[64] = {}, gzMovieRoomID[32] = {};
SharedInt gnMovieAppState{0}, gnMoviePlayerState{-1}, gnMovieMoviePlayTime{0};
std::optional<int> PaidSecondsOfFilm(int) { return {}; }
std::optional<int> PaidSecondsOfPartnerFilms() { return {}; }
int (*PlaygetfromNet_data_dy)(NetDataBlock*, int) = nullptr;
int (*PlayerSetTimeFlag_dy)(int, int) = nullptr;
int StbAppMControl(const char*, int, const char*, int) { return 0; }
int StbAppMControlGetPlaystate(const char*) { return 0; }
void StbAppMControlChangeVolume(int) {}
void StbSMMovieJumpByTime(int) {}
SharedInt gnStbMControlState{0};

// osd
void KRSetGameToolDefaultPic() {}
void ShowPhonePictures(MobilePicMsg) {}

// ui
void InitLeftLableHotSpot(WindowRecord&) {}
int NavigationViewLoadNew() { return 1; }
SharedInt gnPushToMovieX{-1}, gnMovieLabelFlag{0};
int CreateActorImages(GFX3D_Display*, WindowRecord&) { return 1; }
int CreateActorObjects(GFX3D_Display*, WindowRecord&) { return 1; }
void BottomPanelCreate() {}
WindowRecord* GreetingTopPanelCreate() { return nullptr; }
void LeftTopPanelCreate() {}
void RightTopPanelCreate() {}
int TopMenuHandleLBtnUp(WindowRecord&, uint32_t) { return 1; }
void MsgBoxTopMenuCreate(WindowRecord&) {}
void KRSecondaryMessageBox(std::string_view, int) {}
void ClosePopUps() {}
void CloseSecondaryPopUp() {}
bool InThisViewsDoNothingBreakNow(int) { return false; }
int MyKSongPlayBackPlay(const char*) { return 0; }
int MyKSongPlayBackPlaySUCCESS(const char*) { return 0; }
int MyKSongPlayBackStop(int) { return 0; }
int MyKSongStart() { return 0; }
int MyKSongStop() { return 0; }
int MyKSongViewBGLoad() { return 0; }
bool PaymentIsOpen() { return false; }
void PressPlaybackBar(uint32_t) {}
void RefreshAfterReplay() {}
void RefreshBroadcastPage() {}
void RefreshBroadcastView() {}
void RefreshCurrentView() {}
void RefreshLightBoard() {}
void RefreshPhoneMessages() {}
void RefreshPlaybackBar() {}
void RefreshPlayingSong() {}
void RefreshSearchResults(int) {}
void RefreshSelectedSongs() {}
void RefreshTopPanel() {}
void RefreshTuneBoard() {}
void RestartPlaybackBar() {}
void setRecordPlayBackPreper(int) {}
SharedInt gnCurLable{0}, gnViewNavigationLength{0};
void KRMessageBox(std::string_view, int) {}
void UpdateLeftTopSurface(std::string_view) {}
SharedInt gnLabelViewEffect{0}, gIsClickScoreSwitch{0};
ServiceSlots gServiceSlots;
LabelList ActiveLabels() { return {}; }
void DropTemplateLabels() {}

}  // namespace ktv
