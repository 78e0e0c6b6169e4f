// The player's first year: what happened when, to read and to share. Its icon on the HUD never shows yet.
#include "history.h"
#include "Ext/LocalController.h"
#include "controller/city/FunBuildController.h"
#include "controller/social/FBUtilies.h"
#include "controller/social/sharing.h"
#include "lordParts.h"
#include "records/data.h"
#include "records/lord/AnniversaryState.h"
#include <ctime>

std::string compactCount(double number) {  // 1500: "1.5K"
    constexpr std::string_view letters = " KMGTPE";
    size_t letter = 0;
    while (number >= 1000 && letter + 1 < letters.size()) {
        number /= 1000;
        ++letter;
    }
    return letter == 0 ? std::to_string((long long)number) : fmt::format("{:.1f}{}", number, letters[letter]);
}

static std::string dateOf(double seconds) {
    const std::time_t time = std::time_t(seconds);
    std::tm parts{};
    gmtime_r(&time, &parts);
    return fmt::format("{}-{:02}-{:02}", parts.tm_year + 1900, parts.tm_mon + 1, parts.tm_mday);
}

static double hourlyOutput() {
    double sum = 0;
    for (int resource = 0; resource < 4; ++resource) sum += buildings().getOutPutRate(resource) * 3600;
    return sum;
}

class PlayerCourseCell : public LayoutCell<PlayerCourseCell> {
public:
    bool init() override { return load("PlayerCourseCell"); }
    void setData(const std::string& date, const std::string& text) {
        m_titleLabel->setString(date);
        m_desLabel->setString(text);
        centreBlock({m_titleLabel, m_desLabel});
    }

private:
    BIND_ALL(m_titleLabel, m_desLabel);
    CCSafeObject<CCLabelVQ> m_titleLabel, m_desLabel;
};

class PlayerCoursePopUp : public PopupBaseView {
public:
    static PlayerCoursePopUp* create() { return make<PlayerCoursePopUp>(); }
    bool init() override {
        if (!load("PlayerCoursePopUp", {common(15)})) return false;
        closeOutside(m_mainNode);
        PlayerHead::in(m_ImageNode, LordFace::own(), 104);
        m_NameLabel->setString(player().name);
        m_list.make(m_InfoList, {500, 92});
        if (const Dictionary* story = yearStory()) tellStory(*story);
        return true;
    }
    void onCloseClick() { closeSelf(); }
    void onShareClick() {
        const Dictionary& group = *LocalController::shared()->getGroupByKey("one_year", kXmlOneYear);
        const auto ids = group.allKeys();
        if (ids.empty()) return;
        const Dictionary& said = *group.getDictionary(ids[size_t(data().getRand(0, int(ids.size())))]);
        FBUtilies::fbPublishFeedDialog("",
                                       lang(said.getString("contentTitle")),
                                       lang(said.getString("contentDesicription")),
                                       sharing::pageOf(said),
                                       said.getString("picUrl"),
                                       1,
                                       "");
    }

private:
    BIND_ALL(m_NameLabel, m_TimeLabel, m_ImageNode, m_InfoList, m_mainNode, onCloseClick, onShareClick);

    // Only what has happened is told.
    void tellStory(const Dictionary& story) {
        m_TimeLabel->setString(story.getDouble("regTime") > 0 ? dateOf(story.getDouble("regTime")) : "");
        m_list.add<PlayerCourseCell>(92, std::string(), lang("79010405", player().name, story.getInt("regDays")));
        const auto tellIf = [&](const char* key, const std::string& text) {
            if (const double time = story.getDouble(key); time > 0) m_list.add<PlayerCourseCell>(92, dateOf(time), text);
        };
        tellIf("regTime", lang("79010406"));
        tellIf("firstFailTime", lang("79010407"));
        tellIf("allianceJionTime", lang("79010408", story.getString("allianceName")));
        tellIf("allianceKingTime", lang("79010409"));
        tellIf("currentTime", lang("79010410", compactCount(hourlyOutput()), compactCount(story.getDouble("addSoldierNum"))));
        m_list.add<PlayerCourseCell>(92, std::string(), lang("79010411"));
        m_list.show();
    }

    CCSafeObject<CCLabelVQ> m_NameLabel, m_TimeLabel;
    CCSafeObject<Node> m_ImageNode, m_InfoList, m_mainNode;
    MixedList m_list;
};

PopupBaseView* openHistory() { return asDialog(PlayerCoursePopUp::create()); }
