/*
 * Fetches the input dictionaries and the fonts by network query and passes the fonts to
 * SetTrueTypeFont. LoadTrueTypeFont writes the dictionaries to disk one after the other, then
 * starts a worker for each face, which fills its own element of a shared array. WaitForFonts comes
 * after it, since it stops a worker before it takes that worker's bytes out.
 */
#include "ui/skin/fonts.h"

#include <cstdio>
#include <string>

#include "device/command_line.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/net/query.h"
#include "widget/font.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/fonts";
constexpr const char* kFonts[] = {"yahei.TTF", "jp.TTF", "kr.TTF", "fzltchj.TTF"};  // by face
constexpr const char* kDictionaries[] = {"pyindex.dat", "pyusrphrase.mb", "pyphrase.mb"};

Answer<char> FetchFile(Ask whom, const char* name) {
  return Query<char>(whom, CommandText("GETFILEDATA FILENAME:%s OFFSET:0 DATALENGTH:0\r\n\r\n", name));
}

void FetchDictionary(const char* name) {
  auto file = FetchFile(Ask::kUserDictionary, name);
  if (file.empty()) {
    KRDebugFunction(kSource, __LINE__, "GetDatabaseForUserDictionary error  !! \n");
    file = FetchFile(Ask::kVenueFiles, name);
  }
  if (file.empty()) {
    DebugLog(kSource, __LINE__, "Load %s error !!!!!!!!!!!!!!!!!!!!!!!!\n", name);
    return;
  }
  // The old dictionary goes only when the new one is whole on the disk.
  std::string path = std::string("/home/data/") + name, beside = path + ".new";
  FILE* out = fopen(beside.c_str(), "w+");
  if (!out) return;
  bool whole = fwrite(file.begin(), 1, file.size(), out) == file.size();
  // fclose writes out what is still buffered, so a full disk may show only here. With &= it runs
  // after a short write too, and the handle is closed either way.
  whole &= fclose(out) == 0;
  if (!whole || rename(beside.c_str(), path.c_str()) != 0) remove(beside.c_str());
}

Answer<char> fonts[kFaceCount];
Worker fontLoaders[kFaceCount];

}  // namespace

int LoadTrueTypeFont(int) {
  for (const char* name : kDictionaries) FetchDictionary(name);
  for (int face = 0; face < kFaceCount; ++face) {
    fontLoaders[face].Start("font",
                            [face](Worker&) { fonts[face] = FetchFile(Ask::kVenueFiles, kFonts[face]); });
  }
  return 1;
}

void WaitForFonts() {
  for (int face = 0; face < kFaceCount; ++face) {
    fontLoaders[face].Stop();
    int size = int(fonts[face].size());
    char* bytes = fonts[face].release();
    // The bytes are freed here only if SetTrueTypeFont refuses them.
    if (bytes && !SetTrueTypeFont(face, bytes, size)) free(bytes);
  }
}

}  // namespace ktv
