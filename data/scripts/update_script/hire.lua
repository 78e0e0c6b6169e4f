-- The hire camp: squads on offer, the one that is on its way, and new offers for gold.
local L, ui, panels, soldiers = LuaController, require("ui"), require("panels"), require("soldiers")
local hire = {}

local RESOURCES = {"wood", "stone", "iron", "food"}   -- by their types, from 0
local ICONS = {wood = "ui_wood.png", stone = "ui_stone.png", iron = "ui_iron.png", food = "ui_food.png"}

local function send(offer, buyMissing)
    L:sendMsg("hire.army", string.format('{"itemId":"%s","use":false,"goldRes":%s}', offer.configId, tostring(buyMissing)))
end

local function queue()
    local running = ui.decode(L:getHireQueueInfo())
    return running.uuid and running
end

local function isFree()
    if queue() then L:flyHint("", "", ui.text("88400014")) end
    return not queue()
end

-- And the gold that buys it.
local function missingFor(offer)
    local stock, missing, gold = ui.decode(L:getResData()), {}, 0
    for i, name in ipairs(RESOURCES) do
        missing[name] = math.max(0, offer.army[name] * offer.num - stock[name])
        if missing[name] > 0 then gold = gold + L:getResGlodByType(i - 1, missing[name]) end
    end
    return missing, gold
end

-- Answers the offer when the player is asked to buy what is missing.
local function hireWithResources(offer)
    if not isFree() then return end
    local missing, gold = missingFor(offer)
    offer.asked = gold
    if missing.wood + missing.stone + missing.iron + missing.food == 0 then return send(offer, false) end
    L:showConfirmDialog(missing.food, missing.wood, missing.iron, missing.stone, 0, gold, "hire")
    return offer
end

local function hireAtOnce(offer)
    if not isFree() then return end
    L:showButtonAndGold(ui.text("88400015", ui.number(offer.num), offer.army.name), ui.text("171046"), L:getDiamondImm(offer.armyId, offer.num), "",
                        "HireArmy", string.format('{"ItemId":"%s"}', offer.configId), false)
end

local function askForOffers()
    local shop = ui.decode(L:getHireArmyShopData())
    L:showButtonAndGold(ui.text("88400016"), ui.text("88400011"), shop.refreshGold, "", "hire.army.refresh", "", shop.nextFreeReFresh <= 0)
end

local function fillRow(row, offer, onHire)
    soldiers.showIn(row, offer.army)
    row.m_numLabel:setString("x" .. ui.number(offer.num))
    row.m_timeLabel:setString(L:getSECLang(offer.army.time * offer.num))
    offer.costs = {}
    for _, name in ipairs(RESOURCES) do
        if offer.army[name] > 0 then
            local place = #offer.costs + 1
            offer.costs[place] = name
            ui.picture(row["m_costIcon" .. place], ICONS[name], 28)
            row["m_cost" .. place]:setString(ui.number(offer.army[name] * offer.num))
        end
    end
    row.m_hireBtn:onClick(onHire)
    row.m_nowBtn:onClick(function() hireAtOnce(offer) end)
end

local function updateRow(row, offer, isHired, stock)
    row.m_buttons:setVisible(not isHired)
    row.m_hiredNode:setVisible(isHired)
    row.m_goldLabel:setString(ui.number(L:getDiamondImm(offer.armyId, offer.num)))
    for place, name in ipairs(offer.costs) do
        local label = row["m_cost" .. place]
        if not isHired and stock[name] < offer.army[name] * offer.num then label:setColor(255, 122, 100) else label:setColor(239, 230, 208) end
    end
end

local function showQueue(page)
    local running = queue()
    page.m_idleLabel:setVisible(not running)
    page.m_busyNode:setVisible(running ~= nil)
    if not running then return end
    page.m_bar:setScaleX(math.min(1, math.max(0, L:getWorldTime() - running.startTime) / math.max(1, running.finishTime - running.startTime)))
    page.m_leftLabel:setString(ui.timeLeft(running.finishTime))
end

local function showRenewal(page, shop)
    local isDue = shop.nextFreeReFresh <= 0
    page.m_renewLabel:setString(isDue and ui.text("88400013") or ui.text("88400012", L:getSECLang(shop.nextFreeReFresh)))
    page.m_refreshGold:setString(isDue and ui.text("103672") or ui.number(shop.refreshGold))
end

local function build(page)
    local shownIds, offers, rows, asked
    L:sendMsg("user.armys", "")
    page.m_speedBtn:onClick(function() L:showAccView() end)
    page.m_refreshBtn:onClick(askForOffers)

    return function(message)
        if message == "hire.lack.res" and asked then
            local _, gold = missingFor(asked)
            if gold > asked.asked then asked = hireWithResources(asked) else send(asked, true) end
        end
        local shop, stock, ids = ui.decode(L:getHireArmyShopData()), ui.decode(L:getResData()), {}
        local known = {}
        for _, offer in ipairs(shop.items) do
            offer.army = soldiers.info(offer.armyId)
            if offer.army then known[#known + 1], ids[#ids + 1] = offer, offer.configId .. offer.armyId .. offer.num end
        end
        -- Rows are made anew only for other offers: the list stays where the player has left it.
        if shownIds ~= table.concat(ids, " ") then
            shownIds, offers, asked = table.concat(ids, " "), known, nil
            rows = ui.list(page.m_infoList, "HireArmyCell", offers)
            for i, offer in ipairs(offers) do fillRow(rows[i], offer, function() asked = hireWithResources(offer) end) end
        end
        for i, offer in ipairs(offers) do updateRow(rows[i], offer, known[i].state ~= 0, stock) end
        for _, name in ipairs(RESOURCES) do page["m_" .. name]:setString(ui.number(stock[name])) end
        showQueue(page)
        showRenewal(page, shop)
    end
end

function hire.window() return panels.page("HireArmyView", "500471000", build) end

return hire
