#pragma once
// The small things that only scripts ask of the game. Nodes may be null: then nothing happens.
#include "engine/base/values.h"

class Label;
class Sprite;

namespace scriptServices {
using Text = const std::string&;

std::string getLang(Text text, bool);  // "key" or "key|a,b,c"
std::string getPlayerCountryName();
std::string getObjectType(Ref* value);

std::string getResData();
std::string getHireQueueInfo();
std::string getArmyInfoByArmyID(Text id);
std::string getBuildingInforByItemID(int type);
Dictionary* getGoodsInfo(Text id);

Sprite* createGoodsIcon(Text id, int size);
void addIconByType(Node* node, Text id, Label* name, int kind, int size);  // kind 0: an item or a resource, 1: equipment
void addItemIcon(Node* node, Text id, Label* name);
void addButtonLight(Node* node);
void addSkeletonAnimation(Node* node, Text json, Text atlas, Text animation, float scale);
Sprite* getPlayerCountryFlag(Node*);
Node* createButtonGoldExchange(Text offerId, Node* node);

Node* createPopupView();
Node* createPopupBaseView();
void showConfirmDialog(int food, int wood, int iron, int stone, int money, int gold, Text tag, Text, Text, int chips, int diamonds);
void showToastDescription(Text name, Node* anchor, Node* parent, Text title, Text description);
}
