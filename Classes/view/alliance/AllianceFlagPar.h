#pragma once
// An alliance's flag with its particles, around the node's position.
#include "Ext/GUI/Touchable.h"
#include <optional>

class AllianceFlagPar : public Touchable<Node> {
public:
    static std::string pictureOf(const std::string& flag) { return (flag.empty() ? "Sun" : flag) + ".png"; }
    static AllianceFlagPar* create(const std::string& picture);  // "Sun.png"; an unknown one gives a plain flag
    // In the holder's middle, in place of the flag that it has; the same flag stays as it is.
    static AllianceFlagPar* in(Node* holder, const std::string& picture, float height);
    void setDimmed(bool isDimmed);
    bool onTouchBegan(Touch*, Event*) override;  // not soon after the last one; what lies behind hears it either way

private:
    void createPar();
    std::string m_picture;
    std::optional<double> m_lastTouch;
};
