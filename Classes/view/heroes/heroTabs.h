#pragma once
// The four pages of a hero's window. Each shows the hero that the window turns to.
#include "heroParts.h"

class HeroPage : public Node, public LayoutView {
public:
    using Node::init;
    void setHero(const std::string& heroId) {
        m_heroId = heroId;
        heroTurned();
        refresh();
    }
    virtual void refresh() = 0;
    virtual Node* getGuideNode() { return nullptr; }

protected:
    virtual void heroTurned() {}
    const HeroInfo* hero() const { return ownHero(m_heroId); }
    // Captives and the dead learn nothing; the player is told.
    bool canLearn() const {
        const bool can = hero() && hero()->isAvailable();
        if (hero() && !can) toast("200606");
        return can;
    }
    const HeroConfig& config() const { return heroConfig(m_heroId); }
    std::string m_heroId;
};

HeroPage* makeHeroPropertyView();
HeroPage* makeHeroUpLevelView();
HeroPage* makeHeroAdvanceView();
HeroPage* makeHeroEvolutionView();

// The fewest items that bring `need` EXP, the largest first; what isn't needed stays. Item id and count.
std::map<int, int> planUseAll(const std::vector<QJHeroController::ExpItem>& items, long long need);
