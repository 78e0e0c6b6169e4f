-- Who can be hired, and what a soldier is good for.
local L, ui, panels = LuaController, require("ui"), require("panels")
local soldiers = {}

local CAMP = 471000
local VALUES = {{"103600", "attack"}, {"103601", "defen"}, {"103605", "health"}, {"103602", "speed"}, {"103604", "load"}, {"103606", "upkeep"}}

function soldiers.info(id) return ui.decode(L:getArmyInfoByArmyID(id)) end

-- Picture, tier and name in a row; a tap on the picture tells more.
function soldiers.showIn(row, army)
    ui.picture(row.m_picNode, army.headIcon, 100)
    ui.picture(row.m_kindNode, L:getXMLData(army.armyId, "kind") .. ".png", 30)
    row.m_tierLabel:setString(army.level)
    row.m_nameLabel:setString(army.name)
    row.m_infoBtn:onClick(function()
        ScriptSoldier = army.armyId
        L:addPopupView(L:getInstance():addSoldierInfoView())
    end)
end

-- "1;107001,107101|8;107003": the camp's levels, and whom each brings.
local function forHire()
    local all = {}
    for level, ids in L:getXMLData(tostring(CAMP), "open_arms"):gmatch("(%d+);([%d,]+)") do
        for id in ids:gmatch("%d+") do
            local army = soldiers.info(id)
            if army then all[#all + 1] = {army = army, level = tonumber(level)} end
        end
    end
    return all
end

function soldiers.list()
    return panels.page("AllHireSoldiersView", "171047", function(page)
        local all = forHire()
        local rows = ui.list(page.m_infoList, "AllHireSoldiersCell", all)
        for i, row in ipairs(rows) do
            local army = all[i].army
            soldiers.showIn(row, army)
            row.m_valuesLabel:setString(ui.text("88400022", army.attack, army.defen, army.health))
            row.m_lockLabel:setString(ui.text("88400020", all[i].level))
        end
        return function()
            local camp = ui.decode(L:getBuildingInforByItemID(CAMP))
            for i, row in ipairs(rows) do
                local isOpen = camp ~= nil and camp.level >= all[i].level
                row.m_lockNode:setVisible(not isOpen)
                row.m_haveLabel:setString(isOpen and ui.text("88400021", ui.number(soldiers.info(all[i].army.armyId).free)) or "")
            end
        end
    end)
end

-- Of the soldier that was tapped last.
function soldiers.details()
    local army = ScriptSoldier and soldiers.info(ScriptSoldier) or forHire()[1].army
    return panels.make("SoldierInfoLuaView", function(dialog, view)
        view:closeOutside(dialog.m_plate)
        dialog.m_closeBtn:onClick(function() view:closeSelf() end)
        ui.picture(dialog.m_picNode, army.headIcon, 130)
        dialog.m_titleLabel:setString(army.name)
        dialog.m_desLabel:setString(army.des)
        for i, value in ipairs(VALUES) do
            dialog["m_name" .. i]:setString(ui.text(value[1]))
            dialog["m_value" .. i]:setString(string.format("%.4g", army[value[2]]))
        end
    end)
end

return soldiers
