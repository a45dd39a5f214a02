// Functions that are called already and not written yet: one line each, in the signature of their header.
// Whoever writes the real function deletes its line.

#include "ktv/advertisements.h"
#include "ktv/audio_song.h"
#include "ktv/downloads.h"
#include "ktv/effect_sounds.h"
#include "ktv/engine.h"
#include "ktv/external_player.h"
#include "ktv/film_service.h"
#include "ktv/http_services.h"
#include "ktv/media_paths.h"
#include "ktv/partner_link.h"
#include "ktv/partner_players.h"
#include "ktv/phone_messages.h"
#include "ktv/play_state.h"
#include "ktv/playback.h"
#include "ktv/record_play.h"
#include "ktv/score_state.h"
#include "ktv/selected_singers.h"
#include "ktv/song_image.h"
#include "ktv/song_list.h"
#include "ktv/statistics.h"
#include "ui/community_login.h"
#include "ui/greeting_box.h"
#include "ui/labels.h"
#include "ui/left_top_panel.h"
#include "ui/message_box.h"
#include "ui/navigation_bar.h"
#include "ui/playback_bar.h"
#include "ui/preview.h"
#include "ui/refresh.h"
#include "ui/registry.h"
#include "ui/right_top_panel.h"
#include "ui/selected_songs.h"
#include "ui/service_slots.h"
#include "ui/song_menus.h"

namespace ktv {

// ktv
std::unique_ptr<TovelStaffInfo> GetTovelStaff(int, const std::string&, const std::string&) { return nullptr; }
std::string GetTovelCardIdNo() { return {}; }
int GetTovelCheckType() { return 0; }
int GetTovelPointCheckType() { return 1; }
int isSurportDrink() { return 0; }
void ClearTovelRecipeTypeNo() {}
SharedInt gnTovelLastButtonID{0}, gnTovelDrinkEnterLeft{0};
std::string GetTovelRoomNo() { return {}; }
std::string GetTovelRoomState() { return {}; }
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

// ui
void OpenCommunityLogin(int) {}

}  // namespace ktv
