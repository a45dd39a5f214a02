// Where media lie on the venue's video server.
#pragma once

#include <string>

namespace ktv {

// Beginnings of media addresses: 0 songs and films, 1 the video folder as a plain path, 2 advertisements, 3 videos for
// an opened room, 4 unified videos, 5 before a full server path.
extern const char* const* gServerVidePath;
void SetServerVideoPath();  // by the kind of the venue's server

void KRGetMediaTypeNameByMediaID(int mediaId, std::string& name);  // unknown: the name stays

}  // namespace ktv
