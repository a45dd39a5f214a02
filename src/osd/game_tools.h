// The singing game's tools: what guests do to one another while they sing.
#pragma once

namespace ktv {

void KRSetGameToolDefaultPic();  // the tool bar as a song begins, with the game's pictures

}  // namespace ktv
