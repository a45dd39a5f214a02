// The two faces of the level game's page.
#pragma once

#include "ui/window/window.h"

namespace ktv::level_game {

enum Click { kRulesClick = 2, kToolClick = 5, kHelpClick = 6, kTroubleClick = 7, kToolBackClick = 8 };

// Commands come in groups; those of a level end with its place in the list, from 1.
enum Group : uint32_t { kBack = 0x3000, kLevel = 0x5000, kClosedChest = 0x6000, kOpenChest = 0x7000 };
constexpr uint32_t GroupOf(uint32_t command) { return command & 0xF000; }
enum Command : uint32_t { kToTools = 0x11304000, kHelp, kTrouble, kCodeFrame, kShowRules };

// Gives the page its buttons of the common skin and its handlers. False: it has no buttons.
bool SetUpFace(WindowRecord& view, const WindowSlots& own);
Picture GamePicture(int slot);  // null: it is missing
// In front of the others, at a place of the page. False: its picture is missing.
bool AddButton(WindowRecord& view, uint32_t command, const Picture& frames, KRPoint place, uint16_t flags);
constexpr uint16_t kTwoFrames = kStateFrame | kPressedFrame, kDisabledFrame = kStateFrame >> kDisabled,
                   kThreeFrames = kTwoFrames | kDisabledFrame;

void CreateMap(WindowRecord& view);
void CreateTools(WindowRecord& view);

enum ToolResult { kStarted = 0, kTooLate = 1, kWorksAlready = 2 };
int KRSetGameHelpTool();
int KRSetGameTroubleTool();

}  // namespace ktv::level_game
