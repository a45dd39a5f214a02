// Everything the box reads as a file: a local path, or a resource on a server named by a URL.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "device/krstring.h"
#include "device/patience.h"

namespace ktv {

enum FileKind : uint32_t { kLocalFile = 0, kHttpFile = 2, kVodFile = 3, kVod2File = 4, kAwbFile = 5 };

// What a scheme keeps for an open file; its destructor ends the connection.
struct KRFileState {
  virtual ~KRFileState() = default;
};

struct KRFile {
  int32_t length = 0;
  int32_t position = 0;  // stays 0 for a local file
  KRString* path = nullptr;
  uint32_t kind = kLocalFile;
  std::unique_ptr<KRFileState> state;
  Patience patience{kLongFile};  // for all that is read of it

  KRFile(uint32_t kind, const char* path, int32_t length, std::unique_ptr<KRFileState> state);
  ~KRFile();
  KRFile(const KRFile&) = delete;
  KRFile& operator=(const KRFile&) = delete;
};

struct KRUrlScheme {
  char scheme[16];
  int32_t defaultPort;
  int32_t flag;
  KRFile* (*open)(KRString* url);
  int (*read)(KRFile* file, void* buffer, uint32_t size, uint32_t* got);
  void (*close)(KRFile* file);
};
extern const KRUrlScheme gUrlFileArray[4];  // the order is the order of matching

// "/..." is a local path of a regular file, "http://", "vod://", "VOD2://" and "awb://" go to their servers,
// all else is taken for an http address without its scheme. Null when it cannot be opened.
KRFile* KRFileOpen(const char* path);
void KRFileClose(KRFile* file);
// 1 when the read was carried out (`got` may be 0 at the end), 0 on a failure.
int KRFileRead(KRFile* file, void* buffer, int size, int* got);
// A picture, a page, a table: all of the file, with a zero behind it. Null when it is empty, longer than an
// answer may be, or not here in time.
HeapBlock<char> ReadWhole(KRFile* file, const AnswerLimits& limits = kAnswer);
// Moves http and vod files only. The new position or -1.
int KRFileSeek(KRFile* file, int offset, int origin);
int SeekTarget(const KRFile* file, int offset, int origin);  // where that leads, within the file, or -1
int KRFileLength(KRFile* file);
// Nothing when it is not there. A web server is asked for no more than it takes, and may not say the length:
// then it is as long as can be.
std::optional<int32_t> FindLength(const char* path);
int KRFileExist(const char* path);
int KRFileIsHTML(KRFile* file);
KRString* KRFileGetName(KRFile* file);
int KRFileGetVideoType(KRFile* file);  // 0 unknown, 1 mpg, 2 vob, 3 mp3, 4 mp2
int KRFileGetPlayMode(KRFile* file);

struct FileCloser {
  void operator()(KRFile* file) const { KRFileClose(file); }
};
using FileHandle = std::unique_ptr<KRFile, FileCloser>;

KRFile* KRPovFileOpen(const char* text);  // no such files on this box: always null
int KRFileReadAny(KRFile* file, void* buffer, int size, int* got);
int KRFileWrite(KRFile* file, const void* data, int size, int* put);
int KRFileAsynRead(KRFile* file, void* buffer, int size, int* got);
int KRFileInit(void* unused);
int KRFileDestroy();
int KRFileLoadSection(void* buffer, int section, int count);

int KR_FileExit(const char* path);  // 1 when the file is there
int KR_ReadFileToPString(const char* path, KRString* text);
int PovReadFile(KRFile* file, void* buffer, int size, int* got);

int KRFileIsAbsPath(KRString* text);
int KRFileMakeSureAbsPath(KRString* base, KRString* reference);  // rewrites `reference` against `base`
int KRFileMakePathDir(KRString* path);                           // cuts back to the directory

int GetFileSize(int fd);
void* KRChangeOrder4(void* bytes);
void* KRChangeOrder2(void* bytes);

}  // namespace ktv
