// The venue's record server, to the recorder and to the player of recordings.
#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "device/box.h"
#include "ktv/net/connection.h"

namespace ktv {

// One connection. Whatever it waits for, it gives up soon after `quit` has become 1 or its thread is to stop.
class RecordServer {
 public:
  RecordServer(const Worker& self, const SharedInt& quit) : self_(self), quit_(quit) {}

  bool Ask(const std::string& request);  // connects
  bool Send(const void* data, size_t size);
  int Read(void* to, int size);  // all of it; less: there is no more, or nobody wants it
  Descriptor Release() { return std::move(connection_); }

 private:
  bool IsUnwanted() const { return quit_ == 1 || self_.Stopping(); }

  const Worker& self_;
  const SharedInt& quit_;
  Descriptor connection_;
};

// Ends the recording that was sent on a connection. The server may be long in storing it. False: it has not.
bool FinishRecording(const Descriptor& connection, const Worker& self);

}  // namespace ktv
