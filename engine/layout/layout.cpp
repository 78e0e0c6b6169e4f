#include "layout.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "engine/layout/layout_nodes.h"
#include "engine/scene/director.h"
#include <cxxabi.h>
#include <set>

LayoutSettings& layoutSettings() {
    static LayoutSettings* settings = new LayoutSettings;
    return *settings;
}

static void warnOnce(std::string text) {
    static std::set<std::string> known;
    if (known.insert(text).second) logWarn("{}", text);
}

std::string LayoutSettings::textOf(const LayoutItem& item) const {
    if (item.text.empty()) return "";
    if (item.text[0] == '#') return text ? text(item.text.substr(1)) : item.text.substr(1);
    return item.text.substr(1, item.text.size() - 2);
}

SpriteFrame* LayoutSettings::findFrame(const std::string& name) const {
    SpriteFrame* found = frame ? frame(name) : SpriteFrameCache::getInstance().getSpriteFrameByName(name);
    if (!found && !frame && FileUtils::getInstance().isFileExist(name))
        if (Texture* texture = TextureCache::getInstance().addImage(name))
            found = SpriteFrame::createWithTexture(texture, {{}, texture->getContentSize()});
    if (found) return found;
    warnOnce("no picture " + name);
    return SpriteFrame::createWithTexture(Texture::white(), {0, 0, 32, 32});
}

Layout Layout::load(const std::string& path) {
    constexpr std::string_view suffix = ".ccbi";
    std::string file = path.ends_with(suffix) ? path : path + std::string(suffix);
    return build(LayoutFile::load(file, layoutSettings().language), path);
}

static std::set<std::string> calledByTimelines(const LayoutFile& file) {
    std::set<std::string> names;
    for (const LayoutTimeline& timeline : file.timelines)
        for (const LayoutTrack& track : timeline.tracks)
            if (track.motion == LayoutTrack::call)
                for (const LayoutTrack::Key& key : track.keys) names.insert(key.name);
    return names;
}

Layout Layout::build(std::shared_ptr<const LayoutFile> file, const std::string& name) {
    Layout layout;
    Built& built = *layout.m_built;
    built.name = name;
    built.file = file;
    if (!file) {
        built.root = Node::create();
        built.root->setContentSize(Director::getInstance()->getWinSize());
    }
    std::map<int, AnimationManager::Member> moving;
    if (file) {
        for (const LayoutTimeline& timeline : file->timelines)
            for (const LayoutTrack& track : timeline.tracks) moving[track.item];
        auto nodes = makeLayoutNodes(*file, moving);
        built.root = nodes[0];
        for (size_t i = 0; i < nodes.size(); ++i) {
            const LayoutItem& item = file->items[i];
            if (!item.name.empty()) built.members.push_back({item.name, nodes[i], false, moving.contains(int(i))});
            if (!item.handler.empty())
                if (auto* control = dynamic_cast<Control*>(nodes[i].get())) built.buttons.push_back({item.handler, control, false});
        }
        for (const std::string& handler : calledByTimelines(*file)) built.buttons.push_back({handler, nullptr, false});
    }
    built.animations = CCSafeObject<AnimationManager>::adopt(new AnimationManager(file, built.root, std::move(moving)));
    built.root->addEndCallback([kept = built.animations] {});
    return layout;
}

Layout Layout::ofMember(const std::string& name, Node* node) {
    Layout layout;
    layout.m_built->single = true;
    layout.m_built->members.push_back({name, node, false, false});
    return layout;
}

Layout Layout::ofHandler(const std::string& name) {
    Layout layout;
    layout.m_built->single = true;
    layout.m_built->buttons.push_back({name, nullptr, false});
    return layout;
}

Node* Layout::find(std::string_view name) const {
    for (Member& member : m_built->members)
        if (member.name == name) return member.node;
    return nullptr;
}

Node* Layout::memberFor(const char* name) const {
    for (Member& member : m_built->members)
        if (member.name == name) {
            member.bound = m_built->served = true;
            return member.node;
        }
    if (m_built->single || !m_built->file) return nullptr;
    m_built->faults.push_back(fmt::format("{}: no member {}", m_built->name, name));
    if (!m_built->file->damaged) warnOnce(m_built->faults.back());
    return nullptr;
}

void Layout::wrongKind(const char* name, const std::type_info& wanted) const {
    int status = 0;
    std::unique_ptr<char, void (*)(void*)> readable(abi::__cxa_demangle(wanted.name(), nullptr, nullptr, &status), std::free);
    m_built->faults.push_back(fmt::format("{}: {} is no {}", m_built->name, name, readable ? readable.get() : wanted.name()));
    warnOnce(m_built->faults.back());
}

void Layout::handle(const char* name, const void* owner, ControlHandler handler) const {
    serve(name, false, [&](Control* control) {
        if (control) control->addHandler(ControlEvent::touchUpInside, handler, owner);
        else m_built->asked = handler;
    });
}

void Layout::handleCalls(const char* name, TimelineHandler handler) const {
    serve(name, true, [&](Control*) {
        if (m_built->single) m_built->askedForCalls = handler;
        else m_built->animations->setHandler(name, handler);
    });
}

void Layout::serve(const char* name, bool isForTimelines, const std::function<void(Control*)>& set) const {
    bool found = false;
    for (Button& button : m_built->buttons) {
        if (button.handler != name || (!m_built->single && isForTimelines != !button.control)) continue;
        found = m_built->served = true;
        // A window's own table comes before its base's.
        if (button.bound) continue;
        button.bound = true;
        set(button.control);
    }
    if (found || m_built->single || !m_built->file) return;
    m_built->faults.push_back(fmt::format("{}: no {} calls {}", m_built->name, isForTimelines ? "timeline" : "button", name));
    if (!m_built->file->damaged) warnOnce(m_built->faults.back());
}

void Layout::bindTo(Ref* owner) const {
    if (auto* withTable = dynamic_cast<LayoutOwner*>(owner)) return withTable->bindLayout(*this);
    if (auto* assigner = dynamic_cast<CCBMemberVariableAssigner*>(owner))
        for (Member& member : m_built->members) member.bound = assigner->onAssignCCBMemberVariable(owner, member.name.c_str(), member.node);
    auto* resolver = dynamic_cast<CCBSelectorResolver*>(owner);
    if (!resolver) return;
    for (Button& button : m_built->buttons) {
        const char* name = button.handler.c_str();
        if (button.bound) continue;
        if (button.control) {
            ControlHandler handler = resolver->onResolveCCBCCControlSelector(owner, name);
            if (!handler) continue;
            button.control->addHandler(ControlEvent::touchUpInside, handler, owner);
        } else {
            TimelineHandler handler = resolver->onResolveCCBCCCallFuncSelector(owner, name);
            if (!handler) continue;
            m_built->animations->setHandler(name, handler);
        }
        button.bound = true;
    }
}

std::vector<std::string> Layout::differences(bool unreadToo) const {
    auto found = m_built->faults;
    for (const Member& member : m_built->members)  // names without "m_" are the layout's own, for its timelines
        if (unreadToo && !member.bound && member.name.starts_with("m_") && !member.moves)
            found.push_back(fmt::format("{}: nobody binds {}", m_built->name, member.name));
    for (const Button& button : m_built->buttons)
        if (!button.bound) found.push_back(fmt::format("{}: nobody answers {}", m_built->name, button.handler));
    return found;
}

bool LayoutOwner::onAssignCCBMemberVariable(Ref* target, const char* name, Node* node) {
    if (target != dynamic_cast<Ref*>(this)) return false;
    Layout layout = Layout::ofMember(name, node);
    bindLayout(layout);
    return layout.served();
}

ControlHandler LayoutOwner::onResolveCCBCCControlSelector(Ref* target, const char* name) {
    if (target != dynamic_cast<Ref*>(this)) return nullptr;
    Layout layout = Layout::ofHandler(name);
    bindLayout(layout);
    return layout.asked();
}

TimelineHandler LayoutOwner::onResolveCCBCCCallFuncSelector(Ref* target, const char* name) {
    if (target != dynamic_cast<Ref*>(this)) return nullptr;
    Layout layout = Layout::ofHandler(name);
    bindLayout(layout);
    return layout.askedForCalls();
}
