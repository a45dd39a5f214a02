#include "app/diagnostics.h"

#include <array>
#include <cstdio>
#include <cstdlib>
#include <sstream>
#include <string>

#include "app/room/numbered_commands.h"
#include "device/command_line.h"
#include "device/file.h"
#include "device/log.h"
#include "ktv/net/query.h"

namespace ktv {

std::vector<SelectSongMsgNode> gSelectHead;

namespace {

constexpr char kSource[] = "app/diagnostics";

std::array<std::string, 10> songs;
std::string songPictures;
size_t song = 0;

void SendSong() {
  int number = 0;
  sscanf(songs[song].c_str(), "http://10.0.%*d.%*d/%d.mp3", &number);
  const std::string command =
      CommandText("85:PicUrlList:%s:SongID:%d:LyricUrl:%s:SongName:测试歌曲:ActorList:测试歌手",
                  songPictures.c_str(), number, songs[song].c_str());
  TakeRoomCommand(command, 2);
}

}  // namespace

int testgetdata(const char* path) {
  const FileHandle file(path ? KRFileOpen(path) : nullptr);
  if (!file) return 0;
  int left = KRFileLength(file.get());
  char piece[4096];
  for (int got = 0; left > 0 && KRFileRead(file.get(), piece, sizeof piece, &got) && got > 0;) left -= got;
  return left == 0;
}

void testplaymp3(const char* list, const char* pictures) {
  songPictures = pictures;
  songs = {};
  std::istringstream words(list);
  for (std::string& address : songs) words >> address;
  song = 0;
  SendSong();
}

void testplaymp3next() {
  song = (song + 1) % songs.size();
  SendSong();
}

void ShowMem() {
  constexpr int kMost = 0x12c00000, kStep = 2048, kKilo = 1024;
  KRDebugFunction(kSource, __LINE__, "show memery.");
  int size = kMost;
  for (; size > 0; size -= kStep) {
    void* volatile block = malloc(size_t(size));  // or the compiler takes the heap's answer for granted
    if (!block) continue;
    free(block);
    break;
  }
  DebugLog(kSource, __LINE__, "!!!!!!!!!!! ShowMem Malloc  %dM%dK%dB  %dB can use now \r\n",
           size / kKilo / kKilo, size / kKilo % kKilo, size % kKilo, size);
}

int StoreSelectedSongMsg(int mediaId) {
  const auto found =
      Query<SelectSongMsgNode>(Ask::kVenue, CommandText("Lookup_MediaByID Media_ID:%d\r\n\r\n", mediaId));
  if (found.empty()) return 0;
  gSelectHead.push_back(found[0]);
  return 1;
}

}  // namespace ktv
