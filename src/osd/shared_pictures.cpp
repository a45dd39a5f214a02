/*
 * Defines the shared picture tables, which start out all null.
 */
#include "osd/shared_pictures.h"

namespace ktv {

KRImage* gpPngPic[200] = {};
std::atomic<KRImage*> gpApachePic[60], gpImageGreetingMsgPic[37], gpImageUserMsgPic[4];

}  // namespace ktv
