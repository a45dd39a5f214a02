// What servers tell the box for the whole evening. They may come later than it, and are asked until then.
#pragma once

namespace ktv {

// Steps of the loading.
void PrepareTalentShow();
void AskWhichQueryServers();
void AskWhetherAllIsRecorded();
void SaveTvPictures();
void AskWhatCanWait();
void PlayFirstVideo();  // the venue's own, while no song waits

}  // namespace ktv
