// Start and end of the windowing layer: screen, queues, input devices and their threads.
#pragma once

namespace ktv {

int KM_Init();  // 1, or 0 when the queues could not be made
void KM_Destroy();

int SetShallVersion(int flag);  // turned pointer axes; before KM_Init
int HandWriteUseTPanel(int flag);

}  // namespace ktv
