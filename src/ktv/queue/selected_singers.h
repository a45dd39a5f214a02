// The singers that the room chose, most chosen first.
#pragma once

#include <string>
#include <vector>

#include "ktv/room/client_boxes.h"

namespace ktv {

int InsertActors2Chain(const char* name);  // counts one choice; 0 for an empty name
int DecActorFromChain(const char* name);   // takes one back
int RemoveActorFromChain(const char* name);
void DestroyActorsChain();
void ClientBoxUpdateActorsList(const std::vector<ActorWire>& singers);  // client box: the main box's list

int GetActotsCount();
int GetActorName(int n, std::string& name, int& count);  // from 0; 0 past the end

}  // namespace ktv
