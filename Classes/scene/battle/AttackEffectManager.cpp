#include "AttackEffectManager.h"
#include "Ext/GUI/BAMovieClip.h"
#include "Ext/LocalController.h"
#include "engine/base/convert.h"
#include "engine/host/files.h"

CCRapidXMLParser* readBattleFile(const std::string& name) {
    const std::string downloaded = FileUtils::getInstance().getWritablePath() + name, packaged = "localRelease/" + name;
    return CCRapidXMLParser::parseWithFile(FileUtils::exists(downloaded) ? downloaded : packaged, packaged);
}

EffectInfo::EffectInfo(const Dictionary& record)
    : effectAttack(record.getString("effect_attack")), scale(float(record.getDouble("scale"))) {
    const std::pair<const char*, Vec2*> offsets[] = {{"offsetL", &offsetL},
                                                     {"offsetR", &offsetR},
                                                     {"offsetT", &offsetT},
                                                     {"offsetB", &offsetB},
                                                     {"offsetTR", &offsetTR},
                                                     {"offsetTL", &offsetTL},
                                                     {"offsetBR", &offsetBR},
                                                     {"offsetBL", &offsetBL}};
    for (auto [name, offset] : offsets) *offset = getPos(record.getString(name));
}

Vec2 EffectInfo::getPos(const std::string& text) {
    auto pieces = splitText(text, ",");
    std::erase(pieces, "");
    return {pieces.empty() ? 0.f : toInt(pieces.front()), pieces.size() < 2 ? 0.f : toInt(pieces.back())};
}

// Left and right are the figure's own, as it looks at the player.
Vec2 EffectInfo::offset(const std::string& direction, bool mirror) const {
    if (direction == "N") return offsetT;
    if (direction == "S") return offsetB;
    if (direction == "NW") return mirror ? offsetTL : offsetTR;
    if (direction == "SW") return mirror ? offsetBL : offsetBR;
    return direction != "W" ? Vec2() : mirror ? offsetL : offsetR;
}

class AttackEffectManager::Holder : public Node {
public:
    explicit Holder(Node* node) : m_key(node), m_node(node) { scheduleUpdate(); }
    ~Holder() override { forget(); }
    void update(float) override {
        if (m_node && m_node->getParent() == getParent()) setPosition(m_node->getPosition());
        else leave();
    }
    void leave() {
        forget();
        removeFromParent();
    }

private:
    void forget() {
        auto& holders = shared()->m_holders;
        if (auto entry = holders.find(m_key); entry != holders.end() && entry->second == this) holders.erase(entry);
    }
    Node* m_key;
    WeakObject<Node> m_node;
};

AttackEffectManager* AttackEffectManager::shared() {
    static auto* instance = new AttackEffectManager();
    return instance;
}

AttackEffectManager::AttackEffectManager() {
    CCRapidXMLParser* file = readBattleFile("soldier_effect.xml");
    if (!file) return;
    for (auto& [id, entry] : *file->getGroupByKey("soldier_effect"))
        if (auto* record = static_cast<Dictionary*>(entry); !record->getString("name").empty())
            m_effects.try_emplace(record->getString("name"), *record);
}

void AttackEffectManager::addAttackEffect(Node* node, const std::string& effectName, const std::string& direction, bool mirror) {
    const auto found = m_effects.find(effectName);
    if (!node || !node->getParent() || found == m_effects.end()) return;
    const EffectInfo& effect = found->second;
    std::string pattern = effect.effectAttack;
    if (const size_t place = pattern.find("%s"); place != pattern.npos) pattern.replace(place, 2, direction);

    removeAttackEffect(node);
    Holder* holder = m_holders[node] = autoreleased(new Holder(node));
    holder->setName("attackEffect");
    holder->setPosition(node->getPosition());
    node->getParent()->addChild(holder, node->getLocalZOrder() + 1);

    BAMovieClip* clip = BAMovieClip::create();
    clip->setFlippedX(mirror);
    clip->setScale(effect.scale);
    clip->setAnimFrames(pattern, 0, 24);
    clip->setPosition(effect.offset(direction, mirror) * effect.scale);
    clip->play();
    holder->addChild(clip);
}

void AttackEffectManager::removeAttackEffect(Node* node) {
    if (const auto entry = m_holders.find(node); entry != m_holders.end()) entry->second->leave();
}
