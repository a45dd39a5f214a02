// Sounds that come from a server: a job of its own fetches them, so whoever ends one does not wait for its
// server.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

namespace ktv {

using SoundReader = std::function<int(uint8_t* to, int size)>;  // bytes; 0 or less: no more come
SoundReader ReaderOf(std::vector<uint8_t> sound);

// `open` runs in the job. An empty reader: the sound is not there. Of a long one the beginning is read.
// `goesOn` is asked while nothing comes; when it says no, no more comes.
SoundReader FetchSound(std::function<SoundReader()> open, std::function<bool()> goesOn);
// All of it at once. Empty also when `goesOn` said no.
std::vector<uint8_t> FetchWholeSound(std::function<SoundReader()> open, const std::function<bool()>& goesOn);

}  // namespace ktv
