/*
 * Loads layout files, connects them to their owners and starts the timeline for the device; it
 * also fits button titles to their room. Each load first brings the shared layout settings up to
 * date, then binds the owner and hands it the timelines. The loaders differ in how they choose the
 * file and what they do with the root.
 */
#include "CCBLoadFile.h"
#include "CCLabelVQ.h"
#include "CCModelLayer.h"
#include "CCVQTouchNode.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/LocalTextController.h"
#include "Ext/utils/deviceUtils.h"
#include "Ext/utils/textUtils.h"
#include "engine/host/files.h"
#include "engine/scene/director.h"
#include "engine/ui/control_button.h"

template <class T> static Node* makeModal(const LayoutItem&, Size size) {
    T* layer = T::create();
    layer->setContentSize(size);
    return layer;
}

static void prepareReader() {
    LayoutSettings& settings = layoutSettings();
    // Set at each load, so a changed language holds from the next layout on. What follows is
    // registered once, with the "modal" maker as the sign that it is done.
    settings.language = LocalTextController::shared()->getLanguageFileName().starts_with("zh") ? "zh" : "en";
    if (settings.makers.contains("modal")) return;
    settings.text = [](const std::string& key) { return lang(key); };
    settings.frame = [](const std::string& name) { return CCLoadSprite::loadResource(name); };
    settings.makers["modal"] = makeModal<CCModelLayer>;
    settings.makers["modalshade"] = makeModal<CCModelLayerColor>;
    useGameLabelsInLayouts();
}

static Layout read(const std::string& path, Ref* owner, const char* deviceTimeline) {
    prepareReader();
    Layout layout = Layout::load(path);
    layout.bindTo(owner);
    AnimationManager* timelines = layout.animations();
    // The owner is bound by now, so its members are there when the timeline starts.
    if (timelines->hasSequence(deviceTimeline)) timelines->runAnimationsForSequenceNamed(deviceTimeline);
    if (auto* node = dynamic_cast<CCAniNode*>(owner)) node->setAnimationManager(timelines);
    return layout;
}

Layout readLayout(const std::string& name, Ref* owner, const std::string& folder) {
    // The name may come with or without its ending: "Shop.ccbi" and "Shop" both give "Shop".
    std::string file = name.substr(0, name.find(".ccbi"));
    bool tablet = CCCommonUtils::isPad();
    if (tablet && FileUtils::getInstance().isFileExist(layoutFolder + file + "_hdpad.ccbi")) file += "_hdpad";
    return read(folder + layoutFolder + file, owner, tablet ? "ipad" : "iphone");
}

Node* CCBLoadFile(const char* name, Node* parent, Ref* owner, bool, const std::string& folder,
                  const std::function<void(AnimationManager*)>& onManager) {
    Layout layout = readLayout(name, owner, folder);
    // Runs before the root joins the parent, so the callback can set up the timelines before the
    // nodes enter a scene with it.
    if (onManager) onManager(layout.animations());
    Node* root = layout.root();
    if (parent) parent->addChild(root);
    // Without a parent, the frame's pool keeps it for the caller.
    return root;
}

Node* CCBLoadFileFullScreen(const char* name, Node* parent, Ref* owner) {
    // The name is used as it stands, with no look for a tablet file.
    Node* root = read(layoutFolder + name, owner, CCCommonUtils::isPad() ? "ipad" : "").root();
    Size window = Director::getInstance()->getWinSize();
    root->setContentSize(window);
    if (!parent) return root;
    parent->setContentSize(window);
    parent->addChild(root);
    return root;
}

void setButtonTitle(ControlButton* button, const char* text, float scaleX, float scaleY, bool byScaleOnly) {
    std::string title = text ? text : "";
    button->setTitleForState(title, ControlState::normal);
    Size room{button->getPreferredSize().width * scaleX, button->getPreferredSize().height * scaleY};
    if (room.width <= 0 || room.height <= 0) return;
    auto* label = dynamic_cast<Label*>(button->getTitleLabelForState(ControlState::normal));
    if (label && !title.empty()) {
        int size = int(label->getFontSize());
        float factor = std::min(scaleX, scaleY);
        if (!byScaleOnly) {
            Size needed = Label::measure(title, label->getBMFontFilePath(), float(size));
            // The tighter direction decides: a title of size 24 that needs 200 by 30 in a room of
            // 100 by 40 gets 0.5 and so size 12. A factor above 1 enlarges it.
            factor = std::min(room.width / std::max(needed.width, 1.f), room.height / std::max(needed.height, 1.f));
        }
        label->setFontSize(float(std::clamp(int(size * factor), 1, 26)));
    }
    for (ControlState state : kControlStates) button->setTitleForState(title, state);
}
