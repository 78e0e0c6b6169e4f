#include "ReportCard.h"
#include "Ext/QJCommonUtils.h"
#include "Ext/utils/written.h"
#include "battleCells.h"
#include "controller/mail/MailController.h"
#include "engine/base/convert.h"
#include "records/alliance/AllianceRecords.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/mail/mailContents.h"

float ReportCard::heightOf(const ReportCardData& data) {
    float height = kBarHeight + kGap;
    for (const ReportLine& line : data.lines) height += line.height;
    return height;
}

void ReportCard::setData(const ReportCardData& data) {
    removeAllChildren();
    auto* section = DetectBgCell::create();
    section->setTitle("", data.title, CCCommonUtils::timeStampToDate(data.time));
    if (data.barColour) section->setBarColour(*data.barColour);
    for (const ReportLine& line : data.lines) {
        Node* row = line.make();
        row->setContentSize({DetectBgCell::kWidth, line.height});
        section->addRow(row);
    }
    section->setPosition((640 - DetectBgCell::kWidth) / 2, kGap);
    addChild(section);
}

// --- lines

static Node* emptyLine() { return Node::create(); }

static ReportLine textLine(const std::string& text, float height = 44, Color3B colour = palette::bone) {
    return {height, [=] {
                Node* row = emptyLine();
                CCLabelVQ* label =
                    addText(row, "m_lineText", {DetectBgCell::kWidth / 2, height / 2}, {.font = 20, .color = colour, .anchor = 0.5f});
                label->Label::setDimensions(580, height);
                label->Label::setAlignment(TextHAlignment::center, TextVAlignment::center);
                label->setString(text);
                return row;
            }};
}

// Who or what it is about, and where: a tap on the place leads there.
struct HeadLine {
    std::string name, detail = {};
    worldGrid::Place place;
    std::string placeBefore = {};
    std::function<void(Node* holder, float size)> showPicture;
};
static ReportLine headLine(const HeadLine& head, float height = 110) {
    return {height, [=] {
                Node* row = emptyLine();
                addPlate(row, "bgKuang_3.png", {{14, height / 2 - 46}, {92, 92}});
                Node* holder = Node::create();
                holder->setPosition(60, height / 2);
                row->addChild(holder);
                head.showPicture(holder, 84);
                addText(row, "m_nameText", {122, height / 2 + 24}, {.font = 22, .color = palette::amber, .max = 470})->setString(head.name);
                if (!head.detail.empty())
                    addText(row, "m_detailText", {DetectBgCell::kWidth - 16, height / 2 - 18}, {.font = 20, .anchor = 1, .max = 220})
                        ->setString(head.detail);
                placeLink(addText(row, "m_posTxt", {122, height / 2 - 18}, {.font = 20}), head.place, head.placeBefore);
                return row;
            }};
}

static std::function<void(Node*, float)> portrait(const CCSafeObject<Dictionary>& user) {
    return [user](Node* holder, float size) { PlayerHead::in(holder, faceOf(user), size, {.tapped = [user] { openLordOf(user); }}); };
}
static std::function<void(Node*, float)> picture(const std::string& frame) {
    return [frame](Node* holder, float size) { icon(holder, frame, size); };
}

// Captions and values in two columns.
using Figures = std::vector<std::pair<std::string, std::string>>;
static ReportLine figureLine(const Figures& figures, float height) {
    return {height, [=] {
                Node* row = emptyLine();
                addPlate(row, "list_cell_bg1.png", {{6, 4}, {DetectBgCell::kWidth - 12, height - 8}});
                const float step = (height - 16) / float((figures.size() + 1) / 2);
                for (size_t i = 0; i < figures.size(); ++i) {
                    const float x = i % 2 ? 316.f : 20.f, y = height - 8 - step * (float(i / 2) + 0.5f);
                    addText(row, "m_figureTitle", {x, y}, {.font = 20, .color = palette::dim, .max = 160})->setString(figures[i].first);
                    addText(row, "m_figureText", {x + 276, y}, {.font = 20, .anchor = 1, .max = 110})->setString(figures[i].second);
                }
                return row;
            }};
}

// --- harvests and goods

static ReportLine rewardLine(const Reward& reward) {
    return {RewardLine::kHeight, [=] { return RewardLine::create(reward); }};
}

std::string fieldName(int level, int resource) {
    if (level != -1) return lang("102272", level) + " " + CCCommonUtils::getResourceProductByType(resource);
    return allianceMineName(resource);
}

ReportCardData cardOf(const MailResourceInfo& harvest, MailGroupInfo& group) {
    constexpr int kDrivenOff = 3;
    const Rewards load = amountsOf(harvest.reward);
    ReportCardData card{load.empty() ? lang("105516") : fieldName(harvest.level, load[0].type), harvest.createTime};
    card.lines.push_back(
        {52, [place = placeAt(harvest.pointId, harvest.serverId), uid = harvest.uid, held = CCSafeObject<MailGroupInfo>(&group)] {
             Node* row = emptyLine();
             placeLink(addText(row, "m_posTxt", {20, 26}, {.font = 20}), place);
             auto* remove = ControlButton::create(CCLoadSprite::createScale9Sprite("btn_dark.png"));
             remove->setName("m_deleteBtn");
             remove->setPreferredSize({110, 44});
             remove->setReach(8);
             remove->setPosition(DetectBgCell::kWidth - 66, 26);
             CCCommonUtils::setButtonTitle(remove, lang("108523"));
             remove->addHandler(ControlEvent::touchUpInside, live(row, [held, uid, remove](Ref*, ControlEvent) {
                                    if (CommandBase* request = mails().removeOneMailResource(*held, uid)) request->busy(remove);
                                }));
             row->addChild(remove);
             return row;
         }});
    if (!harvest.reward) card.lines.push_back(textLine(lang("108896"), 52, palette::dim));
    for (const Reward& reward : load) card.lines.push_back(rewardLine(reward));
    for (const auto& list : {harvest.drop, harvest.extraReward})
        for (const Reward& item : rewardsOf(list))
            if (item.type == Reward::kGoods) card.lines.push_back(rewardLine(item));
    if (harvest.rewardResult == kDrivenOff) card.lines.push_back(textLine(lang("170370"), 44, palette::amber));
    return card;
}

ReportCardData cardOf(const MailResourceHelpInfo& goods, MailGroupInfo&) {
    constexpr size_t kMost = 4;
    ReportCardData card{lang("114121"), goods.createTime};
    card.lines.push_back(headLine({.name = nameWithTag(goods.fromName, goods.traderAlliance),
                                   .place = placeAt(goods.pointId, goods.serverId),
                                   .showPicture = [face = LordFace{.name = goods.fromName, .pic = goods.pic}](Node* holder, float size) {
                                       PlayerHead::in(holder, face, size);
                                   }}));
    const Rewards load = amountsOf(goods.reward);
    for (size_t i = 0; i < std::min(kMost, load.size()); ++i) card.lines.push_back(rewardLine(load[i]));
    return card;
}

// --- hunts

static ReportLine gridLine(const Rewards& rewards) {
    constexpr int kColumns = 4;
    constexpr float kStep = 140, kRow = 160;
    const int rows = std::max(0, int(rewards.size()) - 1) / kColumns + 1;
    return {kRow * float(rows), [=] {
                Node* grid = emptyLine();
                for (int i = 0; i < int(rewards.size()); ++i) {
                    const int inRow = std::min(kColumns, int(rewards.size()) - i / kColumns * kColumns);
                    ItemCell* item = ItemCell::create(rewards[i], 92, {.named = true});
                    item->setPosition(DetectBgCell::kWidth / 2 + kStep * (float(i % kColumns) - float(inRow - 1) / 2),
                                      kRow * float(rows - i / kColumns) - 54);
                    grid->addChild(item);
                }
                return grid;
            }};
}

ReportCardData cardOf(const MailMonsterInfo& hunt, MailGroupInfo&) {
    constexpr const char* titles[] = {"", "103758", "105118", "105117", "103786"};  // by result
    const int level = toInt(CCCommonUtils::getPropById(hunt.monsterId, "level"));
    const std::string name = CCCommonUtils::getNameById(hunt.monsterId);
    ReportCardData card{lang(titles[hunt.resultKind]), hunt.createTime};
    card.lines.push_back(headLine({.name = name + "  " + lang("102272", level),
                                   .place = placeAt(hunt.xy, hunt.serverId),
                                   .showPicture = picture(hordePicture(hunt.monsterId))},
                                  126));
    if (hunt.resultKind == MailMonsterInfo::kMissed) {
        card.lines.push_back(textLine(lang("103787", name), 107));
    } else {
        card.lines.push_back(figureLine({{lang("108600"), written::count(hunt.total)},
                                         {lang("102163"), written::count(-(long long)hunt.atkPowerLost)},
                                         {lang("105546"), written::count(hunt.survived)},
                                         {lang("105545"), written::count(hunt.hurt)}},
                                        107));
    }
    if (hunt.resultKind == MailMonsterInfo::kMissed || hunt.resultKind == MailMonsterInfo::kSurvived) {
        card.lines.push_back(textLine(lang("103757", level, name), 75, palette::amber));
        return card;
    }
    if (hunt.resultKind == MailMonsterInfo::kFirstKill) {
        const std::string points = hunt.increaseSkillPoint > 0 ? "\n" + lang("192394", hunt.increaseSkillPoint) : "";
        const char* text = opensNextHorde(hunt.monsterId) ? "103759" : "first_kill_last";
        card.lines.push_back(textLine(lang(text, level, level + 1) + points, 73, palette::amber));
    }
    card.lines.push_back(textLine(lang("114131"), 40, palette::dim));
    card.lines.push_back(gridLine(rewardsOf(hunt.rateReward)));
    return card;
}

// --- waves of a siege

static long long sumOf(const Array* rows, const char* key) {
    long long sum = 0;
    eachDictionary(rows, [&](const Dictionary& row) { sum += row.getLong(key); });
    return sum;
}

ReportCardData cardOf(const MailHeiqishiInfo& wave, MailGroupInfo&) {
    const bool hasHeld = BattleReport::outcomeOf(wave) == BattleReport::victory;
    ReportCardData card{lang(hasHeld ? "105117" : "105118"), wave.createTime};
    card.barColour = hasHeld ? Color3B(0, 126, 82) : Color3B(157, 0, 4);
    if (wave.defUser) {
        const ReportSide defence = BattleReport(wave).own;  // with his allies
        card.lines.push_back(headLine({.name = faceOf(wave.defUser).nameWithTag(),
                                       .place = placeAt(wave.defUser->getInt("pointId"), wave.warServerId),
                                       .showPicture = portrait(wave.defUser)},
                                      104));
        card.lines.push_back(figureLine({{lang("133101"), written::count(-defence.powerLost)},
                                         {lang("105545"), written::count(defence.wounded)},
                                         {lang("105544"), written::count(defence.dead)},
                                         {lang("133114"), written::count(wave.userScore)}},
                                        84));
    }
    if (wave.atkUser) {
        const std::string horde = wave.atkUser->getString("uid");
        card.lines.push_back(headLine({.name = CCCommonUtils::getNameById(horde) + "  " + lang("102272", wave.monsterLevel),
                                       .place = placeAt(wave.atkUser->getInt("pointId"), wave.warServerId),
                                       .showPicture = picture(hordePicture(horde))},
                                      104));
        const long long dead = sumOf(wave.atkReport, "dead");
        const long long all = dead + sumOf(wave.atkReport, "num") + sumOf(wave.atkReport, "hurt");
        card.lines.push_back(figureLine(
            {{lang("133096"), written::count(all)}, {lang("133097"), written::count(dead)}, {lang("133098"), percentOf(dead, all)}}, 84));
    }
    const std::string strength = lang("133093", std::to_string(wave.winPercent) + "%");
    card.lines.push_back(textLine(wave.failTimes < 1 ? strength : strength + "\n" + lang("133057", wave.failTimes), 72));
    return card;
}

// --- missiles

static std::string getBattleResultDialog(const MailMissileInfo& strike) {
    if (strike.isAtt != strike.isSuccess) return strike.isAtt ? "109521" : "109522";
    return QJCommonUtils::getMissilePropById(strike.missileId, strike.isAtt ? "atk_dialog" : "def_dialog");
}

ReportCardData cardOf(const MailMissileInfo& strike, MailGroupInfo& group) {
    constexpr const char* titles[2][2] = {{"109519", "109520"}, {"109518", "109517"}};  // received, launched; failure, success
    const Color3B colours[2][2] = {{{157, 0, 4}, {0, 126, 82}}, {{157, 0, 4}, {0, 85, 183}}};
    const std::string missile = lang(QJCommonUtils::getMissilePropById(strike.missileId, "name"));
    ReportCardData card{lang(titles[strike.isAtt][strike.isSuccess]), strike.createTime};
    card.barColour = colours[strike.isAtt][strike.isSuccess];
    const CCSafeObject<Dictionary> other = strike.isAtt ? strike.defUser : strike.atkUser;
    const std::string name = faceOf(other).nameWithTag();
    if (other) {
        const Dictionary* way = strike.attackInfo;
        const bool isAbroad = way && way->getInt("cross") == 1;
        const int server = isAbroad ? way->getInt(strike.isAtt ? "serverId" : "srcServerId") : other->getInt("serverId"),
                  tile = isAbroad ? way->getInt(strike.isAtt ? "pointId2" : "pointId1") : other->getInt("pointId");
        card.lines.push_back(headLine({.name = name,
                                       .place = placeAt(tile, server),
                                       .placeBefore = isAbroad ? lang("109568", server) + " " : "",
                                       .showPicture = portrait(other)}));
    }
    card.lines.push_back(
        {92, [strike = CCSafeObject<MailMissileInfo>(const_cast<MailMissileInfo*>(&strike)), missile, name, isShared = group.isSharedCopy] {
             Node* row = emptyLine();
             Node* holder = Node::create();
             holder->setPosition(60, 46);
             row->addChild(holder);
             icon(holder, strike->missileId + ".png", 80);
             addText(row, "m_missileNameTxt", {122, 46}, {.font = 22, .max = 300})->setString(missile);
             if (isShared) return row;
             auto* share = ControlButton::create(CCLoadSprite::createScale9Sprite("btn_blue.png"));
             share->setName("m_shareBtn");
             share->setPreferredSize({130, 56});
             share->setPosition(DetectBgCell::kWidth - 76, 46);
             CCCommonUtils::setButtonTitle(share, lang("report_share_alliance"));
             share->addHandler(ControlEvent::touchUpInside, live(row, [=](Ref*, ControlEvent) {
                                   const std::string text = strike->isAtt ? lang("109571", missile, name) : lang("109572", name, missile);
                                   shareReport(*strike, {.post = 20, .text = text, .textKey = "115284"}, share);
                               }));
             row->addChild(share);
             return row;
         }});
    for (const std::string& key : CCCommonUtils::splitString(getBattleResultDialog(strike), ";"))
        if (hasText(key)) card.lines.push_back(textLine(lang(key), 60));
    const Rewards lost = amountsOf(strike.reward);
    for (Reward reward : lost) {
        reward.count = -std::abs(reward.count);
        card.lines.push_back(rewardLine(reward));
    }
    if (!lost.empty())
        card.lines.push_back(
            {RewardLine::kHeight, [chips = strike.delChip] { return TextRow::create(lang("report_chips"), written::count(-chips)); }});
    if (strike.delCityDef > 0)
        card.lines.push_back(
            {TextRow::kHeight, [wall = strike.delCityDef] { return TextRow::create(lang("102206"), written::count(-wall)); }});
    return card;
}
