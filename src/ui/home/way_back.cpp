#include "ui/window/way_back.h"

#include "ui/bars/labels.h"
#include "ui/bars/left_top_panel.h"
#include "ui/window/registry.h"

namespace ktv {

namespace {

// The others (films, activities, drinks) have pages of their own, and would show an empty row.
bool HasTiles(int section) {
  const LabelList labels = ActiveLabels();
  if (!labels || section < 1 || size_t(section) > labels->size()) return false;
  const Label& label = (*labels)[size_t(section) - 1];
  return !label.IsFilms() && (label.record.type == kModuleLabel || label.record.type == kPlainModuleLabel);
}

}  // namespace

void LeavePage(Opening how) {
  const int section = gnCurLable;
  const bool toSection = HasTiles(section);
  how.mode = toSection ? section - 1 : 0;
  SwitchView(toSection ? kLabelView : kMainView, how);
}

int LeaveForFirstPage() { return gLeftTopPanel.HandleLBtnUp(kBackButton); }

}  // namespace ktv
