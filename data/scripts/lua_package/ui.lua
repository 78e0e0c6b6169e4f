-- What the windows of all three packages share. It comes with the app; a file of this name in the package hides it.
local L = LuaController
local ui = {}

-- The text of a key, with {0}, {1}... filled.
function ui.text(key, ...)
    local values = {...}
    return (L:getLang(key):gsub("{(%d)}", function(place) return values[place + 1] end))
end

function ui.number(count) return L:getCMDLang(string.format("%d", count)) end
function ui.timeLeft(finish) return L:getSECLang(math.max(0, finish - L:getWorldTime())) end
function ui.span(seconds)  -- "8h", of full hours, minutes or days
    for _, unit in ipairs{{86400, "105592"}, {3600, "105591"}, {60, "105590"}} do
        if seconds >= unit[1] then return ui.number(math.floor(seconds / unit[1])) .. ui.text(unit[2]) end
    end
    return L:getSECLang(seconds)
end
function ui.decode(json) return cc.Json:decode(json) end

function ui.split(text, separator)
    local parts = {}
    for part in (text .. separator):gmatch("(.-)%" .. separator) do parts[#parts + 1] = part end
    return parts
end

-- The named nodes below a node, as fields; `root` is that node.
function ui.members(root)
    return setmetatable({root = root}, {__index = function(members, name)
        members[name] = root:findByName(name) or error("no member " .. name, 2)
        return members[name]
    end})
end

function ui.load(layout, parent)
    local root = cc.Layout:load(layout)
    if parent then parent:addChild(root) end
    return ui.members(root)
end

-- In the middle of a holder, as large as fits.
function ui.picture(holder, frame, width, height)
    local sprite = L:createSprite(frame)
    local size = sprite:getContentSize()
    sprite:setScale(math.min(width / size.width, (height or width) / size.height))
    holder:removeAllChildren()
    holder:addChild(sprite)
end

-- Now, and then again and again while the node is on screen.
function ui.every(node, seconds, tick)
    tick()
    node:runAction(cc.RepeatForever:create(cc.Sequence:create({cc.DelayTime:create(seconds), cc.CallFunc:create(tick)})))
end

-- Fills a holder with a row of that layout for each entry, and answers the members of each.
function ui.list(holder, layout, entries)
    local area, rows, height = holder:getContentSize(), {}, 0
    local view = cc.ScrollView:create(area.width, area.height)
    for i = 1, #entries do
        rows[i] = ui.load(layout, view)
        height = rows[i].root:getContentSize().height
    end
    for i, row in ipairs(rows) do row.root:setPosition(0, (#rows - i) * height) end
    view:setContentSize(area.width, #rows * height)
    view:setContentOffset(0, area.height - #rows * height)
    holder:removeAllChildren()
    holder:addChild(view)
    return rows
end

-- The values of an offer's text, by their places in it.
function ui.offer(text)
    local values = ui.split(text, ",")
    local offer = {id = values[1], gold = tonumber(values[3]) or 0, dollar = values[4], percent = values[8], name = values[10],
                   product = values[11], finish = tonumber(values[13]) or 0, bought = values[15] == "1", picture = values[19],
                   friends = tonumber(values[26]) or 0, items = {}}  -- friends: so many earn it
    for id, count in values[7]:gmatch("(%d+);(%d+)") do offer.items[#offer.items + 1] = {id = id, count = tonumber(count)} end
    return offer
end

-- Speed-ups share a name and a picture: their time tells them apart.
local function addSpeedUpTime(label, id)
    if L:getXMLData(id, "type") ~= "2" then return end
    label:setString(ui.text(L:getXMLData(id, "name")) .. " " .. ui.span(tonumber(L:getXMLData(id, "para"):match("%d+$"))))
end

-- What the pages of all offers have: name, gold, items and price.
function ui.showOffer(page, offer, cell)
    page.m_nameLabel:setString(ui.text(offer.name))
    page.m_goldLabel:setString(ui.number(offer.gold))
    L:setButtonTitle(page.m_buyBtn, L:getDollarString(offer.dollar, offer.product))
    L:autoDoResourceItemIcon(page.root)
    for i, row in ipairs(ui.list(page.m_infoList, cell, offer.items)) do
        L:addIconByType(row.m_picNode, offer.items[i].id, row.m_itemLabel, 0, 60)
        addSpeedUpTime(row.m_itemLabel, offer.items[i].id)
        row.m_numLabel:setString("x" .. ui.number(offer.items[i].count))
    end
end

return ui
