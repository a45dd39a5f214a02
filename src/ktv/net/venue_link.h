// KTV/1.0 text messages and the long-lived link to the venue's main server.
#pragma once

#include <string>
#include <string_view>

#include "ktv/net/message_text.h"

namespace ktv {

class Worker;

// kind: 0 SETUP, 1 GETVIDEO, 2 LIVE, 4 GETNAME; another one leaves the text alone. The counter grows either
// way.
void KRKtvCreateRequest(std::string& text, int kind, int* counter);
void KRKtvCreateResponseHeader(std::string& text, bool noStatus,
                               int cseq);  // the caller appends the last CR LF

// Reads a message up to its empty line. 1: whole; 0: closed, failed or 30 seconds without a byte.
int KRKtvRecvResponse(std::string& text, int socket, const Worker* worker = nullptr);
int KRBoxRecvResponse(std::string& text, int socket);  // without the 30 seconds

int KRKtvGetMethodFromRequest(std::string_view message, std::string& method);
int KRKtvIsSeverRequest(std::string_view message);
int KRKtvHandleServerRequest(std::string_view request,
                             std::string& reply);  // acts on it and builds the reply

int SocketSendUntilDone(int socket, const void* data, int length);  // length or -1
int SocketRecvUntilDone(int socket, void* buffer, int length);  // length or -1; at most 50 s for each piece

void KRKtvThread();    // starts the link; KRKtvOpen does so on a main box
void StopVenueLink();  // and ends it, within a second

}  // namespace ktv
