// Events between threads: SetEvent leaves at most one signal, which one waiter takes.
#pragma once

namespace ktv {

struct EventObject;

EventObject* CreateEvent();
int SetEvent(EventObject* event);
int ResetEvent(EventObject* event);
// 0 signalled (the signal is taken), 1 time is up, -1 no event. -1 ms waits for ever, 0 only looks.
int WaitForSingleObject(EventObject* event, int milliseconds);
void CloseHandle(EventObject* event);  // threads that still wait get 0

int SetEventTest(EventObject* event);  // waits until the event is signalled, then wakes one more waiter
int WaitForSingleObjectTest(EventObject* event, int ignored);
void KRSocketGetMacaddress(void* ignored);

}  // namespace ktv
