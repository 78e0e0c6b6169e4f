#pragma once
// The small rows of reports, each as wide as a section.
#include "DetectBgCell.h"

Rewards amountsOf(const Array* loot);  // {"t", "v"} and for things "id" each; what is taken counts below 0

class TextRow : public Node {  // a text, and a value at its right
public:
    static constexpr float kHeight = 44;
    static TextRow* create(const std::string& text, const std::string& value = "", Color3B colour = palette::bone);
};

class RewardLine : public Node {  // picture, name and amount
public:
    static constexpr float kHeight = 50;
    static RewardLine* create(const Reward& reward);  // 0: it has no amount
    static RewardLine* create(const Reward& reward, const std::string& amount);
};

class PictureRow : public Node {  // a hero, a general
public:
    static PictureRow* create(const std::string& picture, const std::string& name, const std::string& value, const std::string& frame = "");
};

class LordRow : public Node {  // with his level
public:
    static LordRow* create(const Dictionary& lord);
};

class MailItemCell : public Node {  // half as wide: a turret, a science, a talent
public:
    static MailItemCell* create(const std::string& name, const std::string& picture, std::function<void()> tapped = {});
};

// --- for features to come; nobody uses these yet
class DetectGeneralInfoCell : public PictureRow {
public:
    static PictureRow* create(const Dictionary& general);
};
