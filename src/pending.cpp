// Functions that are called already and not written yet: one line each, in the signature of their header.
// Whoever writes the real function deletes its line.

namespace ktv {}
