/*
 * Holds one pending request; the type is stored before the event is set, so that the thread it
 * wakes finds it.
 */
#include "ktv/actions.h"

#include "device/box.h"
#include "device/event.h"

namespace ktv {

static SharedInt gnActionType{kNoAction};
static EventObject* const ActionEvent = CreateEvent();

void RequestAction(int type) {
  gnActionType = type;
  SetEvent(ActionEvent);
}

int WaitForAction(int milliseconds) {
  if (WaitForSingleObject(ActionEvent, milliseconds) != 0) return kNoAction;
  return gnActionType.exchange(kNoAction);
}

}  // namespace ktv
