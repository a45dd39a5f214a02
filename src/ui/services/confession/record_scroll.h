// Past confessions, which move up by a row every few seconds on the record page. Message thread.
#pragma once

#include <string>
#include <vector>

#include "widget/dc.h"

namespace ktv {

void StartRecordScroll(std::vector<std::string> texts);  // from the first one
void StopRecordScroll();
void DrawRecordScroll(HDC to);  // as it stands

}  // namespace ktv
