// The first step of laying a text out as a whole: a glyph for each of its characters.
#pragma once

#include "widget/text.h"

namespace ktv {

// Both fill the context's glyph slots; the caller holds CritSec_DrawString. A face that can't be used leaves
// none.
void KRHDC_String_load_NewFont(KRHDC& context, const KRString& text);
void KRHDC_String_load(KRHDC& context, const KRString& text);  // Chinese in the face of the BF drawers

}  // namespace ktv
