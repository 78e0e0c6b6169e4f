-- The rescue station: who is lost, whom to look for, and how many are back.
local L, ui, panels, soldiers = LuaController, require("ui"), require("panels"), require("soldiers")
local rescue = {}

local START, STOP, COLLECT = 0, 1, 2

local function backOf(kind)
    if kind.type == 0 then return kind.baseNum end
    local found = math.floor(math.max(0, L:getWorldTime() - tonumber(kind.lastOperateTime)) / kind.singleTime)
    return kind.baseNum + math.min(found, kind.currentArmyNum)
end

-- The station's state, with what follows from it. The chosen kinds get its places from the top of the list down.
local function survey(skipped)
    local station = ui.decode(L:getRescueINfoData())
    station.kinds, station.back, station.planned, station.seconds = {}, 0, 0, 0
    for i = #station.items, 1, -1 do   -- the best first
        local kind = station.items[i]
        kind.army, kind.back = soldiers.info(kind.armyId), backOf(kind)
        kind.planned = skipped[kind.armyId] and 0 or math.min(kind.armyNum - kind.baseNum, station.capacityNum - station.planned)
        if kind.army then
            station.kinds[#station.kinds + 1] = kind
            station.back, station.planned = station.back + kind.back, station.planned + kind.planned
            station.seconds = station.seconds + kind.planned * kind.singleTime
            if kind.type ~= 0 then station.finish = math.max(station.finish or 0, tonumber(kind.endTime)) end
        end
    end
    return station
end

local function start(station)
    for _, kind in ipairs(station.kinds) do L:addArmyToRescue(kind.armyId, kind.planned > 0 and 1 or 0) end
    L:RescueCommand(START)
end

local function updateRow(row, kind, isRunning, isSkipped)
    local target = kind.baseNum + (isRunning and kind.currentArmyNum or kind.planned)
    row.m_lostLabel:setString(ui.text("88400041", ui.number(kind.armyNum - kind.back)))
    row.m_bar:setScaleX(kind.back / math.max(1, target))
    row.m_barNode:setVisible(target > 0)
    row.m_countLabel:setString(ui.number(kind.back) .. "/" .. ui.number(target))
    row.m_chooseBtn:setVisible(not isRunning)
    row.m_tick:setVisible(not isSkipped)
end

local function showSummary(page, station)
    local isRunning = station.finish ~= nil
    page.m_placesLabel:setString(ui.text("88400040", ui.number(station.capacityNum)))
    page.m_emptyLabel:setVisible(#station.kinds == 0)
    page.m_timeLabel:setString(isRunning and ui.timeLeft(station.finish) or L:getSECLang(station.seconds))
    page.m_startBtn:setVisible(not isRunning)
    page.m_startBtn:setEnabled(station.planned > 0)
    page.m_stopBtn:setVisible(isRunning)
    page.m_collectBtn:setEnabled(station.back > 0)
    page.m_collectLabel:setString(ui.text("88400044", ui.number(station.back)))
end

local function build(page)
    local skipped, shownIds, rows = {}, nil, nil

    local function update()
        local station, ids = survey(skipped), {}
        for i, kind in ipairs(station.kinds) do ids[i] = kind.armyId end
        if shownIds ~= table.concat(ids, " ") then
            shownIds, rows = table.concat(ids, " "), ui.list(page.m_infoList, "RescueCell", ids)
            for i, kind in ipairs(station.kinds) do
                soldiers.showIn(rows[i], kind.army)
                rows[i].m_chooseBtn:onClick(function()
                    skipped[kind.armyId] = not skipped[kind.armyId]
                    update()
                end)
            end
        end
        for i, kind in ipairs(station.kinds) do updateRow(rows[i], kind, station.finish ~= nil, skipped[kind.armyId]) end
        showSummary(page, station)
    end

    page.m_startBtn:onClick(function() start(survey(skipped)) end)
    page.m_stopBtn:onClick(function() L:RescueCommand(STOP) end)
    page.m_collectBtn:onClick(function() L:RescueCommand(COLLECT) end)
    return update
end

function rescue.window() return panels.page("RescueView", "190027", build) end

return rescue
