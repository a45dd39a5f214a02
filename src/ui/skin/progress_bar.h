// What the guests see while the box loads: a background with a bar along its bottom edge.
#pragma once

namespace ktv {

void KRProcressbarPicLoad();
void KRProcessbarShow(int percent);  // 20 to 100 in tens; 100 also releases the pictures

}  // namespace ktv
