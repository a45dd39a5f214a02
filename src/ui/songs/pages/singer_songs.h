// A singer's songs, and the way back from them: to the list on which the guest chose the singer, as it was.
#pragma once

#include <string>

#include "ui/window/window.h"

namespace ktv {

extern std::string gszNavigation;  // the kind and the name of the singer whose songs are listed

// `way` becomes gszNavigation. Of `how` a list sets what it does differently.
void OpenSongsOfSinger(int singer, const std::string& way, Opening how = {});
void LeaveSongsOfSinger(WindowRecord& view);

}  // namespace ktv
