#pragma once
// The lucky draw: the board of nine prizes, the shots at it, their prices, and how the targets stand.
// `notice::lotteryChanged`: there is another board.
#include "engine/base/geometry.h"
#include "records/GlobalData.h"
#include "records/lottery/luckyDraw.h"

class CommandBase;

struct DrawTarget {  // and the place of its prize on the board
    int position = 0;
    bool hangs = false;
    float scale = 1;
    Vec2 place;
};

class QJLotteryController : public Ref {
public:
    static QJLotteryController* shared() { return &GlobalData::state<QJLotteryController>(); }

    bool open = false, shareOpen = false, runs = true, guide = false;
    int mainLvLim = 0;
    double updateTime = 0;  // UTC seconds
    std::vector<DrawPrize> board;
    std::vector<DrawShot> shots;

    bool isBusy() const { return m_busy; }        // a request is under way
    int getLotteryCost1() const;                  // gold for the next board
    int getLotteryCost2() const;                  // diamonds for the next shot
    bool isGuide(const std::string& step) const;  // he hasn't been shown it yet
    void endGuide(const std::string& step);
    std::vector<DrawTarget> targets();  // the same for as long as the board stays
    std::vector<int> wonBy() const;     // for each prize of the board its shot, from 1; 0: none
    std::string shareText();            // the board, for a line of the chat

    // Requests; null while another is under way.
    CommandBase* startLottery();       // a new board
    CommandBase* shoot(int position);  // `shots` has one more afterwards
    CommandBase* endBoard();

    void parseLotteryData2(const Dictionary& config);
    void parseLotteryData(const Dictionary& lottery);
    void takeCounters(const Dictionary& reply);

private:
    CommandBase* ask(const char* request, std::function<void(const Dictionary&)> answered);
    void readBoard(const std::string& text);
    void takeShot(const Dictionary& reply, int position);
    int today() const;

    std::vector<int> m_boardPrices, m_shotPrices;
    int m_boards = 0, m_fired = 0, m_today = 0;
    double m_todayEnds = 0;  // UTC seconds
    bool m_busy = false;
};

inline QJLotteryController& luckyDraw() { return *QJLotteryController::shared(); }
