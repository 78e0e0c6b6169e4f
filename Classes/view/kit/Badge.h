#pragma once
// A red count at the upper right corner of a button, or in the place of a node without a size; unseen at 0. It counts anew when it
// comes on screen and at each of the notifications:
//     Badge::on(m_helpBtn, [] { return openHelpCount(); }, {notice::allianceBadges});
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/OnScreen.h"
#include "engine/scene/nine_slice.h"

class Badge : public Node {
public:
    enum Look { number, dot };
    // Takes the place of the badge that the node has.
    static Badge* on(Node* node, std::function<int()> count, const std::vector<std::string>& notifications = {}, Look look = number);
    static Badge* on(Node* node, int count, Look look = number);  // for rows, which are filled anew anyway

    void refresh();
    void onEnter() override;

private:
    std::function<int()> m_count;
    CCSafeObject<Scale9Sprite> m_plate;
    CCSafeObject<CCLabelVQ> m_number;  // a dot has none
    Observers m_observers{this};
};
