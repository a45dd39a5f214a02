// The HTTP client behind KRFileOpen. A URL with "??" posts what follows it; a second "??" puts the caller's
// own header line before the body: http://host/path??Content-Type:text/plain??body
#pragma once

#include <cstdint>
#include <optional>

#include "device/file.h"
#include "device/url.h"

namespace ktv {

KRFile* KRHttpFileOpen(KRString* url);
int KRHttpFileRead(KRFile* file, void* buffer, uint32_t size, uint32_t* got);
int KRHttpFileSeek(KRFile* file, int offset, int origin);
void KRHttpFileClose(KRFile* file);

// From the head alone: the file's length, kUnknownLength when the server does not say it. Nothing: no such
// file.
std::optional<int32_t> HttpFileLength(const char* url);

int HttpFileStatus(const KRFile* file);  // of the reply; 0: what answered was no web server, or hung up
bool HttpFileFound(const KRFile* file);  // the server answered with the file, be it empty
bool HttpFileIsHtml(const KRFile* file);

// Makes the request and drops the reply. False: nobody took the connection, so nothing was sent.
bool HttpDeliver(const char* url);

// Posts the bytes, reads the reply and drops it: always null. Without a body it opens the URL.
KRFile* KRHttpPostStream(const char* url, const void* body, int size);

}  // namespace ktv
