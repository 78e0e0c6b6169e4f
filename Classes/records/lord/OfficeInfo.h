#pragma once
// An office of a State, or of the launch centre.
#include "engine/base/ref.h"
#include <string>
#include <vector>

class Dictionary;

class OfficeInfo : public Ref {
public:
    int id = 0;
    std::string name;                 // to show
    std::vector<std::string> tips;    // text keys of its effects,
    std::vector<std::string> params;  // and what stands in them
    std::string icon;
    std::string uid, playerName, pic, abbr;  // of its holder; empty: it is free
    int picVer = 0;
    double appointTime = 0;  // world seconds
    bool slave = false;      // a burden, not an honour

    static OfficeInfo* create() { return autoreleased(new OfficeInfo()); }
    void parse(const Dictionary& dict);  // its configuration's record, or what the server says of its holder
};
