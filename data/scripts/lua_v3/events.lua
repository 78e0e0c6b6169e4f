-- Events that only scripts know, and the chat's notices.
local L, ui = LuaController, require("ui")
local events = {}

local function showPicture(holder, root, event, width, height)
    L:autoDoResourceByPath(root .. "/resources/activity_" .. event.id .. ".plist", holder)
    ui.picture(holder, "script_activity_" .. event.id .. ".png", width, height)
end

local function banner(layout, root, event, width, height)
    local view = ui.load(layout)
    showPicture(view.m_artNode, root, event, width, height)
    view.m_nameLabel:setString(event.name)
    ui.every(view.m_timeLabel, 1, function() view.m_timeLabel:setString(ui.timeLeft(tonumber(event.endTime))) end)
    return view
end

-- Nobody tells a script of a reply: it looks for one.
local function showTrades(label)
    local reply = L:getCMDParams("act.exchange")
    if not reply then return end
    local refusal, trades = reply:getString("errorCode"), reply:objectForKey("exchange")
    local count = L:getObjectType(trades) == "array" and trades:count() or 0
    label:setString(refusal ~= "" and ui.text(refusal) or ui.text("88400073", count))
end

function events.page(root, event)
    local page = banner("ActivityLuaView", root, event, 592, 278)
    page.m_desLabel:setString(ui.text(event.desc))
    page.m_askBtn:onClick(function()
        local params = cc.Dictionary:create()
        params:setObject(cc.String:create(event.id), "ids")
        L:getInstance():sendCMD("act.exchange", params)
    end)
    ui.every(page.m_tradesLabel, 0.25, function() showTrades(page.m_tradesLabel) end)
    return page.root
end

function events.advert(root, event) return banner("Activity" .. event.id .. "AdLuaCell", root, event, 640, 300).root end

function events.rewards(root, event)
    local view = ui.load("ActivityLuaRewards")
    view.m_titleLabel:setString(event.name)
    view.m_desLabel:setString(ui.text(event.desc))
    return view.root
end

function events.icon(_, event)
    local holder = cc.Node:create()
    L:autoDoResourceByPath("Activity_Icon/Activity_Icon.plist", holder)
    ui.picture(holder, "event_" .. event.id .. ".png", 136, 136)
    return holder
end

-- Twice: below the HUD's bars, and higher up for when a window is open. Answers how long it stays.
function events.notice(notice, root, seconds)
    local host, top = L:getInstance(), cc.Director:getWinSize().height
    local text = (notice.msg or ""):gsub("\n", " ")
    for tag, y in pairs({[99999] = top - 290, [99998] = top - 160}) do
        local view = ui.load("ChatNoticeLua", host:getChatNoticeContainer())
        view.root:setTag(tag)
        view.m_senderLabel:setString(notice.senderName or "")
        view.m_noticeLabel:setString(text)
        local height = math.max(80, view.m_noticeLabel:getContentSize().height + 50)
        view.root:setContentSize(640, height)
        view.root:setPosition(0, y + 80 - height)
        view.m_plate:setContentSize(624, height)
        view.m_head:setPosition(0, height - 80)
        view.m_closeBtn:onClick(function() host:closeChatNotice() end)
    end
    return seconds
end

return events
