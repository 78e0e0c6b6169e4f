// The institute's page in its other form: the fields stand on circles, six to a page, in the order of their ids.
#include "Ext/CCAsyncTask.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/utils/written.h"
#include "controller/queue/QueueController.h"
#include "engine/scene/actions.h"
#include "engine/scene/nine_slice.h"
#include "records/research/ScienceField.h"
#include "researchParts.h"

namespace {
// Circle number i holds slots 6i to 6i + 5, and the layout must have members numbered 1 to 6 for
// them.
constexpr int kOnCircle = 6;

// 0: the slot is empty.
int fieldInSlot(int slot) {
    // The last circle asks for six slots whether or not they are filled: with 8 fields, slots 8 to
    // 11 give 0. std::ssize is signed, so it compares properly with the int slot.
    const std::vector<int>& fields = sciences().scienceTypes;
    return slot >= 0 && slot < std::ssize(fields) ? fields[slot] : 0;
}

// One circle of six places. init loads the layout, which binds the places, and then fills them
// from the list of fields. Later the page calls updateInfo at each refresh for the percentages,
// and playCircleGlow once it is ready for the rings and the pointer of the first quest.
class ScienceListViewItem : public CCAniNode, public LayoutView {
public:
    static ScienceListViewItem* create(int index, std::function<void(int slot)> tapped) { return make<ScienceListViewItem>(index, tapped); }
    using CCAniNode::init;
    bool init(int index, const std::function<void(int slot)>& tapped) {
        if (!load("ScienceListView_CircleCom")) return false;
        m_index = index;
        m_teacher->setVisible(index == 0);
        m_hintText->setVisible(index == 0);
        // Circle 1 starts at slot 6 and ends at 11. The slot counts on over empty places too, so
        // it stays in step with them.
        for (int slot = index * kOnCircle; Place & place : m_places) {
            place.field = fieldInSlot(slot);
            place.node->setVisible(place.field != 0);
            // A drag from it scrolls the list.
            place.button->setEnabled(false);
            // The tap reports the slot and not the field's id; the page looks the field up again
            // with fieldInSlot.
            TapArea::over(place.button, [tapped, slot] { tapped(slot); })->setName(fmt::format("field {}", place.field));
            // An empty place gets its timer as well, because updateInfo sets the percentage of all
            // six without a check.
            place.progress = ProgressTimer::create(CCLoadSprite::createSprite("keyan_jindutiao.png"));
            place.progressHolder->addChild(place.progress, 11, 11);
            if (place.field) updateScienceType(place);
            ++slot;
        }
        play("FadeIn");
        return true;
    }

    // The hint's text is set on each circle, but init made the label visible on the first one
    // only.
    void updateInfo(bool isWorking) {
        m_hintText->setString(isWorking ? "" : lang("120154"));
        m_redBg->setVisible(!isWorking && m_index == 0);
        for (Place& place : m_places) {
            const float percent = ScienceField(place.field).percent();
            place.progress->setPercentage(percent);
            // The cast drops the fraction, so 99.9 reads as 99 and a field isn't shown as full too
            // early.
            place.percent->setString(written::percent(int(percent)));
            if (!isWorking) place.effect->setVisible(false);
        }
    }

    // The rings of the field whose research ends first.
    void playCircleGlow() {
        // Both lookups can come back empty: there may be no research queue, or its key may name no
        // known science. The search then uses -1, not 0, since 0 would match an empty place.
        const QueueInfo* queue = queues().getQueueInfoById(queues().getMinTimeQidByType(queueTypes::kResearch));
        const ScienceItemInfo* science = queue ? scienceInfo().find(QueueController::getItemId(queue->key)) : nullptr;
        const auto place = std::ranges::find(m_places, science ? science->tab : -1, &Place::field);
        play(place == std::end(m_places) ? "Default" : "Loop");
        if (place != std::end(m_places)) {
            place->effect->setVisible(true);
            // Each action lasts one second and repeats, so the first ring takes 8 seconds for a
            // full turn and the other two take 4, in opposite directions. Old actions are stopped
            // first; otherwise a second call would add its speed to theirs.
            constexpr float turns[] = {45, 90, -90};  // degrees a second
            for (int i = 0; i < 3; ++i) {
                place->rings[i]->stopAllActions();
                place->rings[i]->runAction(RepeatForever::create(RotateBy::create(1, turns[i])));
            }
        }
        // Last, so that "Task" starts after the "Loop" or "Default" chosen above.
        TaskPilot();
    }

    // Null when the field stands on another circle.
    Node* getGuideNode(int fieldId) const {
        const auto place = std::ranges::find(m_places, fieldId, &Place::field);
        return place == std::end(m_places) ? nullptr : place->button.get();
    }

private:
    struct Place {
        CCSafeObject<Node> node, iconHolder, progressHolder, effect, rings[3];
        CCSafeObject<ControlButton> button;
        CCSafeObject<CCLabelVQ> name, percent;
        // Not bound from the layout: init makes it, and progressHolder owns it as its child.
        ProgressTimer* progress = nullptr;
        int field = 0;
    };

    void bindLayout(const Layout& layout) override {
        BIND_MEMBERS(m_teacher, m_redBg, m_hintText, m_white_2);
        for (int number = 1; Place & place : m_places) {
            const auto node = [&](const char* pattern) { return memberOf<Node>(layout, pattern, number); };
            // The values follow the order in which Place declares its members. progress and field
            // aren't listed, so they fall back to null and 0; init may therefore fill them only
            // after the layout is loaded.
            place = {node("m_node{}"),
                     node("m_icon{}Node"),
                     node("m_progressBar{}"),
                     node("m_node{}_effect"),
                     {node("m_crNodeBg{}"), node("m_crNodeBg{}_0"), node("m_crNodeBg{}_1")},
                     memberOf<ControlButton>(layout, "m_btn{}", number),
                     memberOf<CCLabelVQ>(layout, "m_name{}Label", number),
                     memberOf<CCLabelVQ>(layout, "m_name{}LabelPre", number)};
            ++number;
        }
    }

    // A field without sciences keeps its icon and name but gets the closed picture on top and no
    // percentage. Called for filled places only.
    static void updateScienceType(const Place& place) {
        const ScienceField field(place.field);
        icon(place.iconHolder, field.icon(), 128);
        place.name->setString(field.name());
        place.percent->setVisible(field.hasSciences());
        if (!field.hasSciences()) place.iconHolder->addChild(CCLoadSprite::createSprite("science_closed.png"));
    }

    void TaskPilot() {
        const ScienceItemInfo* science = scienceInfo().find(kFirstQuestScience);
        // A science that isn't found counts as not running, so the quest alone decides then.
        const bool points = isFirstResearchQuest() && !(science && science->isRunning());
        // The pointer shows on the first circle only, while "Task" plays on each circle.
        m_white_2->setVisible(points && m_index == 0);
        if (points) play("Task");
    }

    int m_index = 0;
    Place m_places[kOnCircle];
    CCSafeObject<Node> m_teacher, m_redBg, m_white_2;
    CCSafeObject<CCLabelVQ> m_hintText;
};

// The page stacks the circles from top to bottom in one scrolling list and shows the first running
// research beside them. init works out the height and places the circles, onReady starts their
// glow, and refresh updates the percentages and the countdown.
class ScienceListView : public ScienceFieldsPage {
public:
    static ScienceListView* create(int instituteId) { return make<ScienceListView>(instituteId); }
    using PopupBaseView::init;
    bool init(int instituteId) {
        if (!initPage("ScienceListView2", instituteId)) return false;
        const float pageHeight = CCCommonUtils::isPad() ? 500 : 650, scale = CCCommonUtils::isPad() ? 0.7f : 1;
        // Rounded up: 12 fields give 17 / 6 = 2 pages, 13 give 18 / 6 = 3, and none give 0.
        const int fields = int(sciences().scienceTypes.size()), pages = (fields + kOnCircle - 1) / kOnCircle;
        const Size room = m_infoList->getContentSize();
        // The two shares add up to the whole room, so a single circle makes a list exactly as high
        // as the room, with nothing to scroll.
        float top = room.height * 0.55f, closeUp = 0, foot = room.height * 0.45f;  // above the first circle's middle, below the last one's
        if (pages > 1 && fields % kOnCircle == 1) {
            // The last one is alone, so it stands right below the others and the list ends with it. Where all fit, they are centred.
            closeUp = pageHeight / 10;
            foot = -100;
            // With 7 fields at scale 1, closeUp is 65 and all is 290 + 650 - 65 - 100 = 775. In a
            // room 1000 high, top becomes 290 + 225 / 2 = 402.5. In a room 600 high nothing is
            // left over, so top is 290 and the list is 775 high.
            const float halfCircle = 290 * scale, all = halfCircle + pageHeight * (pages - 1) - closeUp + foot;
            top = std::min(top, halfCircle + std::max(0.f, room.height - all) / 2);
        }
        const float height = std::max(room.height, top + pageHeight * (pages - 1) - closeUp + foot);
        for (int i = 0; i < pages; ++i) {
            auto* item = ScienceListViewItem::create(i, [this](int slot) { playClose(slot, false, true); });
            // Positions count from the bottom of the list, hence the subtraction. In the 775
            // example the first circle is at 485 and the last at 485 - 650 + 65 = -100, which is
            // what the negative foot allows.
            item->setPosition(room.width / 2, height - top - pageHeight * i + (i == pages - 1 ? closeUp : 0));
            item->setScale(scale);
            m_scrollView->addChild(m_items.emplace_back(item));
        }
        scrollToTop(m_scrollView, height);
        return true;
    }

    // Slot 0 is a real slot but also stands for "none" when force is off, so a tap must pass force
    // to open the first field. Without force, slot 0 or justClose leads back to the previous
    // popup.
    void playClose(int slot, bool justClose, bool force) {
        if (force || (slot != 0 && !justClose)) return openTree(fieldInSlot(slot), -1, -1);
        callLater(live([] { popups().goBackPopupView(); }));
    }
    bool onBackKey() override {
        playClose(0, true, false);
        return true;
    }
    // Only the first circle is searched, so a field from the seventh on gives null, as does any
    // field before the page is ready.
    Node* getGuideNode(int fieldId) const { return m_ready && !m_items.empty() ? m_items[0]->getGuideNode(fieldId) : nullptr; }

private:
    BIND_ALL(m_infoList, m_desLabel, m_nameText, m_descriptionText, m_timeText, m_timeIcon, m_progressBG, m_progrossBar, m_btn,
             onClearCDClick);

    void onReady() override {
        for (ScienceListViewItem* item : m_items) item->playCircleGlow();
    }

    // The pointer serves as the flag too: null means that nothing is being researched, which
    // empties the texts, hides the bar and brings back the plain label.
    void refresh() override {
        constexpr float kBarWidth = 342;
        const ScienceItemInfo* science = firstRunning();
        for (ScienceListViewItem* item : m_items) item->updateInfo(science);
        for (Node* node : {m_btn.get(), m_progressBG.get(), m_progrossBar.get(), m_timeIcon.get()}) node->setVisible(science);
        m_desLabel->setVisible(!science);
        m_nameText->setString(science ? science->getName() : "");
        m_descriptionText->setString(science ? science->getDescription() : "");
        m_timeText->setString(science ? written::countdown(science->secondsLeft()) : "");
        // Half done gives a bar 171 wide. When nothing runs the old width stays, unseen, as the
        // bar is hidden above.
        if (science) m_progrossBar->setContentSize({kBarWidth * science->shareDone(), m_progrossBar->getContentSize().height});
    }

    std::vector<ScienceListViewItem*> m_items;  // children of the list
    CCSafeObject<Node> m_timeIcon, m_progressBG, m_progrossBar, m_btn;
    CCSafeObject<CCLabelVQ> m_nameText, m_descriptionText, m_timeText;
};
}

// The class is local to these sources, so other code gets the page through this function, as a
// plain PopupBaseView.
PopupBaseView* makeScienceListView(int instituteId) { return ScienceListView::create(instituteId); }
