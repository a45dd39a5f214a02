// The look of the interface: the page on which guests choose another template, and the change itself.
#pragma once

#include "ktv/template.h"
#include "ui/window/window.h"

namespace ktv {

// ---- The change; message thread, or gDCMutex and gDrawDCMutex held
// False: the venue's servers have not given the new look, and the old one stays.

bool OneKeyChangeSkinLoadData();                 // reloads what the template in use changes
bool UseTemplate(const TemplateRecord& record);  // and shows the first page; gnIsChangeSkin is 0 at its end
bool ChangeSkinRecoveryTemplate();               // back to the default look, and to the first page
bool ChangeSkinRecoverySpecialTemplate();        // to the look that the venue chose for this room
bool RecoverTemplate();  // whichever of the two is due; the room closes, or a guest asks for it
void TellLookStays();    // to the guest who asked for the change

// ---- The page

extern SharedInt gnThemeSelItem;  // the tapped template among the page's records

void OneKeyChangeSkinCreate(WindowRecord& view);
void CreateChangeSkinHotSpot(WindowRecord& view);              // its own buttons, once the skin is loaded
void GlideChangeSkinPage(intptr_t direction, intptr_t speed);  // DRAWMSG_CHANGESKINMOVE

// ---- The pop-up that asks whether to use the tapped one

void ChangeSkinTopMenuCreate(WindowRecord& menu);

}  // namespace ktv
