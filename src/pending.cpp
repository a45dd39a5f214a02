// Functions that are called already and not written yet: one line each, in the signature of their header.
// Whoever writes the real function deletes its line.

#include "ktv/cloud/advertisements.h"
#include "ktv/cloud/statistics.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/record_play.h"
#include "ktv/net/http_services.h"
#include "ktv/net/media_paths.h"
#include "ktv/play_state.h"
#include "ktv/player/audio_song.h"
#include "ktv/player/effect_sounds.h"
#include "ktv/player/external_player.h"
#include "ktv/player/partner_players.h"
#include "ktv/player/playback.h"
#include "ktv/player/song_image.h"
#include "ktv/queue/downloads.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/queue/selected_singers.h"
#include "ktv/queue/song_list.h"
#include "ktv/score_state.h"
#include "ui/bars/labels.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/playback_bar.h"
#include "ui/bars/right_top_panel.h"
#include "ui/keyboards/greeting_box.h"
#include "ui/lists/navigation_bar.h"
#include "ui/songs/menus/preview.h"
#include "ui/songs/menus/selected_songs.h"
#include "ui/songs/menus/song_menus.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/refresh.h"
#include "ui/window/registry.h"
#include "ui/window/service_slots.h"

namespace ktv {

// ktv

// ui

}  // namespace ktv
