// The 3-D display and its frames.
#pragma once

namespace ktv {

void Set2DIsDisplay();  // the panel shows the 2-D picture again

}  // namespace ktv
