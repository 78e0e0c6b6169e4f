#pragma once
// The ring of buttons around a tile that was tapped, with the tile's coordinates and its star. A kind of tile says which buttons it has:
//     void refreshView() override { setButtons({{3, kAttackButton, [this] { attack(); }}}); }
// It keeps a copy of its tile, which each answer of the server renews; when the object is gone, it closes.
#include "controller/world/WorldController.h"
#include "records/world/WorldCityInfo.h"
#include "view/kit/kit.h"

struct TileButtonLook {
    int state;         // names its picture
    const char* text;  // key
    const char* name;  // for stories: `tap attack`
};
// clang-format off
constexpr TileButtonLook kTeleportButton  {0,  "108719", "relocate"};
constexpr TileButtonLook kOccupyButton    {1,  "108720", "occupy"};
constexpr TileButtonLook kProfileButton   {2,  "108721", "profile"};
constexpr TileButtonLook kScoutButton     {3,  "108722", "scout"};
constexpr TileButtonLook kAttackButton    {4,  "108723", "attack"};
constexpr TileButtonLook kTroopsButton    {5,  "108724", "troops"};
constexpr TileButtonLook kRecallButton    {6,  "108725", "recall"};
constexpr TileButtonLook kEnterButton     {8,  "108727", "enter"};
constexpr TileButtonLook kReinforceButton {9,  "108728", "reinforce"};
constexpr TileButtonLook kAidButton       {10, "108729", "aid"};
constexpr TileButtonLook kRallyButton     {7,  "108726", "rally"};
constexpr TileButtonLook kInfoButton      {11, "108730", "info"};
constexpr TileButtonLook kOwnProfileButton{2,  "108742", "profile"};
// clang-format on

struct TileButton {
    int position;  // 1 to 6; from left to right they stand 2 5 1 4 3, and 6 below
    TileButtonLook look;
    std::function<void()> act;  // the popup closes afterwards, unless this calls `stayOpen`
    bool gray = false;          // it still answers
};

inline bool isAtHome(const WorldCityInfo& tile) { return world().isInSelfServer(tile.serverId); }

class NewBaseTileInfo : public CCAniNode, public LayoutView {
public:
    // Makes one and shows it on the map.
    template <class Popup> static void open(const WorldCityInfo& tile) {
        Popup* popup = autoreleased(new Popup());
        popup->m_tile = tile;
        if (popup->init()) popup->addToParent();
    }
    bool init() override;

    virtual void closeThis();
    bool isFading() const { return m_isClosing; }
    Node* getButton(int position) const { return m_orbs[position - 1].button; }
    std::vector<Rect> parts() const;  // its plate and buttons, around its position

protected:
    virtual void refreshView() = 0;
    virtual std::string favoriteName() const { return lang(m_tile.terrainName); }
    virtual bool isInProtect() const { return false; }  // asked at the tap: a shield may end while the popup is open

    void setButtons(const std::vector<TileButton>& buttons);
    static std::vector<TileButton> linedUp(std::vector<TileButton> buttons);  // gives them positions by their number
    void stayOpen() { m_staysOpen = true; }
    void refuse(const std::string& text);  // a hint; the popup stays
    void setTitle(const std::string& text, const std::string& icon = "", Color3B color = palette::amber);
    void addNameNode();  // the owner's
    void askDetail(std::function<void(const Dictionary&)> answered);
    // With the uid of whoever holds the tile. While `known` is empty it is asked for, and the popup waits with a spinner.
    void withOwnerUid(const std::string& known, std::function<void(const std::string& uid)> act);

    // What several kinds of tile offer.
    TileButton scoutButton(int position);
    TileButton recallButton(int position);
    TileButton troopsButton(int position, TileButtonLook look = kTroopsButton);
    void noteWantToFight() const;
    void forgetHolder();  // nobody stays there any more; a march that is on its way is kept

    WorldCityInfo m_tile;
    CCSafeObject<Node> m_addNode, m_infoNode, m_nameNode, m_pointLineSp9;
    CCSafeObject<Scale9Sprite> m_infoBG;
    CCSafeObject<CCLabelVQ> m_nameAndAlliance, m_tilePoint, m_gotoLb;
    Observers m_observers{this};

private:
    struct Orb {
        Node *node = nullptr, *icon = nullptr, *button = nullptr;
        CCLabelVQ* name = nullptr;
        std::function<void()> act;
    };
    void bindLayout(const Layout& layout) override;
    void addToParent();
    void onMapRefresh();
    void showFavorite();
    void keyPressedBtnFavorite();
    void onClickButton(Ref* sender);

    std::array<Orb, 6> m_orbs;
    CCSafeObject<Node> m_iconNode, m_resourceNode;
    CCSafeObject<Sprite> m_faveIcon;
    CCSafeObject<CCLabelVQ> m_title;
    Node* m_tapped = nullptr;
    bool m_isClosing = false, m_staysOpen = false;
};

void reportMapScreen(const std::string& name);
