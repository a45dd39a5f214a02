// From a film's page into the queue: the trailer, the question when to play, and paying by a QR code. Each
// pop-up carries what it is about; none looks into the page below.
#pragma once

#include <optional>
#include <string>

#include "ktv/cloud/film_orders.h"

namespace ktv::films {

void OpenMainPage();

// These tell the guest why.
bool RefusesOrder();                            // the room is not open
bool RefusesFilm(const SongEntry& film);        // the venue has no file of it, or the partner won't show it
void PlayTrailer(const MovieDetailInfo* film);  // null: the page has none

// False: the queue has refused it.
bool AddFilm(const SongEntry& film, FilmTurn turn, bool isCounted);
void ShowAddedHint();

void AskWhenToPlay(const SongEntry& film);  // one that has been paid
void ShowAsPaid(const SongEntry& film);     // the same, with other words

void OfferFilm(const SongEntry& film, const std::string& price, bool takesCoupons);
void OfferPackage(const std::optional<SongEntry>& film = {});  // the partner's; for the sake of that film

}  // namespace ktv::films
