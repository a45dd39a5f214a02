// The venue's record server, to the recorder and to the player of recordings.
#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "device/box.h"
#include "ktv/net/connection.h"

namespace ktv {

struct SungRecording {
  Descriptor connection;
  std::string unsent;  // what its server has yet to take
};

// One connection. Whatever it waits for, it gives up soon after `quit` has become 1 or its thread is to stop.
class RecordServer {
 public:
  RecordServer(const Worker& self, const SharedInt& quit) : self_(self), quit_(quit) {}

  bool Ask(const std::string& request);  // connects
  // Returns at once: what a busy server does not take waits here. False: it is lost, or rests for too long.
  bool Send(const void* data, size_t size);
  int Read(void* to, int size);  // all of it; less: there is no more, or nobody wants it
  SungRecording Release() { return {std::move(connection_), std::move(unsent_)}; }

 private:
  bool IsUnwanted() const { return quit_ == 1 || self_.Stopping(); }

  const Worker& self_;
  const SharedInt& quit_;
  Descriptor connection_;
  std::string unsent_;
};

// Ends it. The server may be long in storing it. False: it has not.
bool FinishRecording(SungRecording& recording, const Worker& self);

}  // namespace ktv
