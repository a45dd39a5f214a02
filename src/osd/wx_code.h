// The room's WeChat code on the TV.
#pragma once

namespace ktv {

void KRsetWxcodeShow(int mode, int type, int milliseconds);
void KRStopWxcodeShow();

}  // namespace ktv
