#pragma once
// One of the commander's bonuses, as windows and reports list it.
#include <string>

class Dictionary;

struct AttributeInfo {
    int id = 0, profile = 0, area = 0;  // the pages that have it
    int type = 0, order = 0;            // its place there
    std::string effect;                 // "800|801;802": sums of the largest of each group
    int show = 0;                       // 0: per cent
    int buff = 0;                       // 1: shown with "-", 2: with "+"
    std::string name, icon, description;
    bool inMail = false, isAttack = false, isDefend = false;  // in reports, and on which side
    int mailOrder = 0;
    std::string battleTypeVisible;  // "all", or kinds of battle
    int armsType = 6;               // the soldiers that a report lists it under
    int max = 0;

    void initInfo(const Dictionary& record);
};
