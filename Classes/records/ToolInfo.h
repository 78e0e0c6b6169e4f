#pragma once
// An item that the player can hold: what the configuration says of its kind, and how many there are.
#include "engine/base/values.h"
#include <map>

class ToolInfo : public Ref {
public:
    int itemId = 0;
    std::string uuid;               // requests name it by this
    std::string icon, description;  // picture name, text key
    int page = 0, orderNum = 0;     // in the store
    int type = 0, type2 = 0;        // kind; of a speed-up the queue kind, 1: any
    int use = 0;
    double vanishTime = 0;          // as sent
    int color = 0;                  // quality
    float price = 0;                // gold
    int lv = 0, lvLimit = 0;
    int isShow = 0, denyBuy = 0;
    std::string para, para1, extra, version, name;
    std::map<int, std::string> paraMap, para1Map;  // from 1; of a speed-up, paraMap[3] is its seconds
    int CNT = 0;                    // held

    ToolInfo() = default;
    explicit ToolInfo(const Dictionary& config);
    void SetInfoFromServer(const Dictionary& dict, bool direct = false);
    int getCNT() const { return CNT; }
    void setCNT(int count) { CNT = count > 0 ? count : 0; }
    const std::string& getPara() const { return para; }
    std::string getName() const;            // to show
    std::string getNameWithoutLv() const;
    int getPara(int number) const;          // of paraMap; 0 when there is none
    int getSpeedUpSeconds() const { return getPara(3); }
};
