// Where media lie on the venue's video server, the pictures of the VIP pages, and the background videos of
// songs that are only sound.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace ktv {

struct KRImage;

// Beginnings of media addresses.
enum ServerPath {
  kSongPath = 0,     // songs and films
  kVideoFolder = 1,  // the same folder as a plain path
  kAdvertisementPath = 2,
  kOpenRoomPath = 3,  // for a room that has just been opened
  kUnifiedVideoPath = 4,
  kDiskPath = 5,  // before a full path on the server
};
extern const char* const* gServerVidePath;
void SetServerVideoPath();  // by the kind of the venue's server
std::string ServerAddress(ServerPath folder, std::string_view file);

// Photos named by a "Get_VIP_Photo" command, from the service server's web folder: 0 when it is not
// connected.
int GetVIPImageForLinuxServer(const char* command, KRImage** images, int photos, int slots);

// Background videos by music type.
struct MusicShadowGroup {
  std::string szMusicTypeName;
  std::vector<std::string> pShadowVideoUrl;  // server paths, for kDiskPath
};
int KRGetCloudMusicShadowTableData();  // loads them, once at the start
int MusicShadowCount();
// The next video of a group, in turn; empty: no such group.
std::string NextShadowVideo(int group, bool fromFirst = false);

void KRGetMediaTypeNameByMediaID(int mediaId, std::string& name);  // language class, as the display is told
int KRGetMusicShadowTypeIndexByMediaID(int mediaId, int& index);   // -1: no group
int KRGetMusicShadowTypeIndexByMediaTypeName(const char* name, int& index);

}  // namespace ktv
