#pragma once
// The lucky draw's windows, and the shooting contest that counts its shots.
#include "engine/base/geometry.h"
#include <string>
#include <vector>

class ActivityEventObj;
class Node;
class PopupBaseView;
struct DrawPrize;

PopupBaseView* openLuckyDraw();  // the board, or the range once a shot has been fired
PopupBaseView* openDrawBoard();
PopupBaseView* openDrawRange();
PopupBaseView* openDrawPrizes();                         // the own board, to look at and to share
PopupBaseView* openSharedDraw(const std::string& info);  // somebody else's, from a line of the chat
PopupBaseView* openShooting(ActivityEventObj& event);

// --- between the files of this folder

// In its slot, with name and description at a tap; around its position.
Node* makeDrawPrize(const DrawPrize& prize, float size, int factor = 1);

struct DrawCell {  // one of the nine places of a board
    int id = 0;
    long long count = 1;
    bool isWon = false;
    int shot = 0;  // from 1; 0: not shown
};
void showDrawCells(Node* list, const std::vector<DrawCell>& cells, bool turnsOver = false);
