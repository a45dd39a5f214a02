// The venue publishes new pictures and layouts while the boxes run; and some of its servers come and go.
#pragma once

namespace ktv {

void KRCheckUpdateThread();  // starts the thread that looks once a minute
void TakeNewModules();       // onto the first page, unless something moves there

const char* KM_GetVersion(const char* unknown);  // of the box's software

}  // namespace ktv
