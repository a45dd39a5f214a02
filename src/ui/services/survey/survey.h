// The survey in which guests rate the venue.
#pragma once

#include <cstdint>

#include "device/box.h"
#include "ui/window/window.h"

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kSurveyConfirmMenu = 35, kSurveySpellMenu = 43;
constexpr uint32_t kSurveyConfirmPopUp = 0x0f350004;

inline SharedInt gnNeedShowCustSurvey{0};        // 1: the venue has asked for it; it opens at a quiet moment
inline WindowRecord* gpPreClientView = nullptr;  // the page that it replaced

bool LoadSurveySkin();  // before each opening: the page gives it up when it goes
void LeaveSurvey();     // for the first page

void CustomerSurveyCreate(WindowRecord& view);
void SurveyOpinionTopPanelCreate();
void TopMenuCustomerSurveyConfirmCreate(WindowRecord& menu);  // Draw gets 1: taken, 0: not

}  // namespace ktv
