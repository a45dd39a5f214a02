#include "ktv/live_camera.h"

namespace ktv {

static SharedInt showType{-1}, previewOpen{0};
SharedInt gnCameraStatus{0};

int GetLiveBroadcastShowType() { return showType; }
void SetLiveBroadcastShowType(int type) { showType = type; }
int KRGetMoviePreviewVideo() { return previewOpen; }
void KRSetMoviePreviewVideo(int open) { previewOpen = open; }

}  // namespace ktv
