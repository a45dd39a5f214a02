/*
 * Opens, reads, seeks and closes local files and four kinds of network files behind one KRFile
 * handle. KRFileOpen chooses by the beginning of the path: '/' means a local file, a known scheme
 * means its row of gUrlFileArray, and the rest is taken for a web address. Reading and closing
 * find the row again through the file's kind; a local file has no row and uses its descriptor. A
 * handle ends in KRFileClose, which calls the scheme's close while the object still exists and
 * then deletes it.
 */
#include "device/file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <limits>
#include <string>

#include "device/awb_file.h"
#include "device/http.h"
#include "device/krstring.h"
#include "device/log.h"
#include "device/url.h"
#include "device/vod2_file.h"
#include "device/vod_file.h"

namespace ktv {
namespace {

// Owns the descriptor: deleting the KRFile deletes this state and so closes the file.
struct LocalState : KRFileState {
  explicit LocalState(int fd) : fd(fd) {}
  ~LocalState() override { close(fd); }
  int fd;
};

// Phones name paths too. Opening a device may already start something, and reading takes its bytes from those
// who listen to it.
bool IsRegularFile(const char* path) {
  struct stat info;
  return stat(path, &info) == 0 && S_ISREG(info.st_mode);
}

// Null for a directory, a device or a missing file. The state takes the descriptor first, so it is
// closed even if building the KRFile throws.
KRFile* OpenLocal(const char* path) {
  int fd = IsRegularFile(path) ? open(path, O_RDONLY | O_CLOEXEC) : -1;
  if (fd < 0) return nullptr;
  auto state = std::make_unique<LocalState>(fd);
  return new KRFile(kLocalFile, path, GetFileSize(fd), std::move(state));
}

const KRUrlScheme* SchemeOf(std::string_view text) {
  for (const KRUrlScheme& row : gUrlFileArray) {
    if (BeginsIgnoringCase(text, row.scheme)) return &row;
  }
  return nullptr;
}

// Null for local files. The subtraction needs the kinds from kHttpFile to kAwbFile to be
// consecutive and the table rows to stand in the same order.
const KRUrlScheme* SchemeOf(const KRFile& file) {
  return file.kind >= kHttpFile && file.kind <= kAwbFile ? &gUrlFileArray[file.kind - kHttpFile] : nullptr;
}

void Assign(KRString* to, const std::string& text) { KRString_AssignPCharN(to, text.c_str(), text.size()); }

}  // namespace

const KRUrlScheme gUrlFileArray[4] = {
    {"http://", kHttpScheme, 0, KRHttpFileOpen, KRHttpFileRead, KRHttpFileClose},
    {"vod://", kVodScheme, 0, KRVodFileOpen, KRVodFileRead, KRVodFileClose},
    {"VOD2://", kVod2Scheme, 1, KRVod2FileOpen, KRVod2FileRead, KRVod2FileClose},
    {"awb://", kAwbScheme, 0, KRAwbFileOpen, KRAwbFileRead, KRAwbFileClose},
};

static const KRUrlScheme& kWeb = gUrlFileArray[0];  // also of addresses without a scheme

KRFile::KRFile(uint32_t kind, const char* path, int32_t length, std::unique_ptr<KRFileState> state)
    : length(length), path(KRString_Create()), kind(kind), state(std::move(state)) {
  KRString_AssignPChar(this->path, path);
}

KRFile::~KRFile() { KRString_Destroy(path); }

KRFile* KRFileOpen(const char* path) {
  if (!path) return nullptr;
  // A missing local file is no host name: looking it up would hold the screen until the name server gives up.
  if (path[0] == '/') return OpenLocal(path);
  KRStringPtr url(KRString_Create());
  const KRUrlScheme* scheme = SchemeOf(path);
  if (!scheme) {
    if (KRFile* file = KRPovFileOpen(path)) return file;
    KRDebugFunction("krevice/povfile", __LINE__, ("repov" + std::string(57, '`')).c_str());
    KRString_AssignPChar(url.get(), kWeb.scheme);
    scheme = &kWeb;
  }
  KRString_AppendPChar(url.get(), path);
  return scheme->open(url.get());
}

void KRFileClose(KRFile* file) {
  if (!file) return;
  if (const KRUrlScheme* scheme = SchemeOf(*file)) scheme->close(file);
  delete file;
}

// For a local file, 1 with `got` 0 is the end and 0 is a failure. A read may bring fewer bytes
// than asked for, so callers that need them all must loop or check `got`.
int KRFileRead(KRFile* file, void* buffer, int size, int* got) {
  *got = 0;
  if (!file || size < 0) return 0;
  if (const KRUrlScheme* scheme = SchemeOf(*file)) {
    uint32_t count = 0;
    file->patience.GoOn();
    int result = scheme->read(file, buffer, size, &count);
    file->patience.Rest();
    *got = count;
    return result;
  }
  ssize_t count;
  do {
    // A signal can interrupt the call before any byte has come; it is then repeated.
    count = read(static_cast<LocalState&>(*file->state).fd, buffer, size);
  } while (count < 0 && errno == EINTR);
  if (count < 0) return 0;
  *got = count;
  return 1;
}

// All or nothing: a length of 0, one above mostBytes, no memory or a short read gives null. The
// block is one zero byte longer than the file, so text in it is terminated. There is a single read
// from the current position, so the file should be freshly opened.
HeapBlock<char> ReadWhole(KRFile* file, const AnswerLimits& limits) {
  const int length = KRFileLength(file);
  if (length <= 0 || length > limits.mostBytes) return nullptr;
  HeapBlock<char> bytes(static_cast<char*>(std::calloc(size_t{1} + length, 1)));
  file->patience = Patience(limits);
  int got = 0;
  return bytes && KRFileRead(file, bytes.get(), length, &got) && got == length ? std::move(bytes) : nullptr;
}

// Only HTTP and VOD files move. The other kinds return their stored position unchanged, so a
// caller must compare the result with what it asked for.
int KRFileSeek(KRFile* file, int offset, int origin) {
  if (!file) return -1;
  if (file->kind == kHttpFile) return KRHttpFileSeek(file, offset, origin);
  if (file->kind == kVodFile) return KRVodFileSeek(file, offset, origin);
  return file->position;
}

// The sum is made in 64 bits so that it cannot overflow. In a file of 100 bytes, offset -10 from
// origin 2 gives 90 and offset 20 gives 100; an unknown origin gives -1.
int SeekTarget(const KRFile* file, int offset, int origin) {
  int64_t from;
  switch (origin) {
    case 0:
      from = 0;
      break;
    case 1:
      from = file->position;
      break;
    case 2:
      from = file->length;
      break;
    default:
      return -1;
  }
  return std::clamp<int64_t>(from + offset, 0, file->length);
}

int KRFileLength(KRFile* file) { return file ? file->length : 0; }

// Web addresses, with or without their scheme, go to HttpFileLength; other paths are opened. An
// empty local file gives 0 rather than no value, so KRFileExist counts it as there.
std::optional<int32_t> FindLength(const char* path) {
  if (!path) return {};
  const KRUrlScheme* scheme = SchemeOf(path);
  if (path[0] != '/' && !scheme) return HttpFileLength((kWeb.scheme + std::string(path)).c_str());
  if (scheme == &kWeb) return HttpFileLength(path);
  const FileHandle file(KRFileOpen(path));
  return file ? std::optional(file->length) : std::nullopt;
}

int KRFileExist(const char* path) { return FindLength(path).has_value(); }

int KRFileIsHTML(KRFile* file) { return file && file->kind == kHttpFile && HttpFileIsHtml(file); }

KRString* KRFileGetName(KRFile* file) { return file ? file->path : nullptr; }

// The result is the place in kEndings plus 1, so the order of that list matters to callers; 0
// means no match. VOD2 files are asked through Vod2MediaType instead.
int KRFileGetVideoType(KRFile* file) {
  if (!file) return 0;
  if (file->kind == kVod2File) return Vod2MediaType(file);
  constexpr const char* kEndings[] = {".mpg", ".vob", ".mp3", ".mp2"};
  for (int i = 0; i < 4; ++i) {
    if (KRString_FindPChar(file->path, kEndings[i], 1) >= 0) return i + 1;
  }
  return 0;
}

int KRFileGetPlayMode(KRFile* file) { return file && file->kind == kVod2File ? Vod2PlayMode(file) : 1; }

KRFile* KRPovFileOpen(const char*) { return nullptr; }
int KRFileReadAny(KRFile*, void*, int, int*) { return 1; }
int KRFileWrite(KRFile*, const void*, int, int*) { return 1; }
int KRFileAsynRead(KRFile*, void*, int, int*) { return 1; }
int KRFileDestroy() { return 1; }
int KRFileLoadSection(void*, int, int) { return 0; }

int KRFileInit(void*) {
  static char gFileBuffer[2048];
  static int32_t gFileStart, gRootNumber;
  KRFileLoadSection(gFileBuffer, gFileStart, 1);
  if (std::memcmp(gFileBuffer, "KAVIMR2000", 10) != 0) return 0;
  std::memcpy(&gRootNumber, gFileBuffer + 16, sizeof gRootNumber);
  return 1;
}

int KR_FileExit(const char* path) { return path ? KRFileExist(path) : 0; }

// A file of length 0 returns 1 and leaves `text` untouched. If reading stops early, `text` is
// resized to the bytes that came and the result is 0.
int KR_ReadFileToPString(const char* path, KRString* text) {
  FileHandle file(KRFileOpen(path));
  if (!file) return 0;
  if (file->length <= 0) return 1;
  KRString_SetCapacity(text, file->length);
  if (text->mLength != file->length) return 0;  // there is no room for what the server claims to have
  for (int done = 0; done < file->length;) {
    int got = 0;
    if (!KRFileRead(file.get(), text->mStr + done, file->length - done, &got) || got == 0) {
      KRString_SetCapacity(text, done);
      return 0;
    }
    done += got;
  }
  return 1;
}

int PovReadFile(KRFile* file, void* buffer, int size, int* got) {
  return KRFileRead(file, buffer, size, got);
}

int KRFileIsAbsPath(KRString* text) { return text && UrlSchemeLength(View(text)) > 0; }

int KRFileMakeSureAbsPath(KRString* base, KRString* reference) {
  if (!base || !reference) return 0;
  Assign(reference, MakeAbsolute(View(base), std::string(View(reference))));
  return 1;
}

int KRFileMakePathDir(KRString* path) {
  if (!path) return 0;
  Assign(path, DirectoryOf(std::string(View(path))));
  return 1;
}

int GetFileSize(int fd) {
  struct stat info;
  if (fstat(fd, &info) != 0) return 0;
  // A larger file reports 2147483647, since lengths are int here.
  return std::min<int64_t>(info.st_size, std::numeric_limits<int>::max());
}

// Turns four bytes around where they lie, 01 02 03 04 into 04 03 02 01, so a second call undoes
// the first. Going byte by byte, it needs no alignment.
void* KRChangeOrder4(void* bytes) {
  std::reverse(static_cast<char*>(bytes), static_cast<char*>(bytes) + 4);
  return bytes;
}

void* KRChangeOrder2(void* bytes) {
  std::reverse(static_cast<char*>(bytes), static_cast<char*>(bytes) + 2);
  return bytes;
}

}  // namespace ktv
