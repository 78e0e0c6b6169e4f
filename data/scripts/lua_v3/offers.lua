-- Offers of the gold store. Their layouts and pictures come in a pack, named by the offer's picture.
local L, ui = LuaController, require("ui")
local offers = {}

local function showPicture(view, root, sheet, width, height)
    L:autoDoResourceByPath(root .. "/resources/" .. sheet .. ".plist", view.root)
    ui.picture(view.m_artNode, "script_" .. sheet .. ".png", width, height)
end

local function countDown(view, offer)
    view.m_timeLabel:stopAllActions()
    ui.every(view.m_timeLabel, 1, function() view.m_timeLabel:setString(ui.timeLeft(offer.finish)) end)
end

function offers.page(root, text)
    local offer = ui.offer(text)
    local page = ui.load("GoldExchange" .. offer.picture .. "LuaView", L:getInstance():getSaleViewContainer())
    showPicture(page, root, offer.picture, 600, 280)
    ui.showOffer(page, offer, "GoldExchangeLuaCell")
    countDown(page, offer)
    page.m_percentLabel:setString(ui.text("88400062", offer.percent))
    page.m_editionLabel:setString(ui.text("88400063", "@VERSION@"))
    page.m_buyBtn:setEnabled(not offer.bought)
    page.m_buyBtn:onClick(function() L:callPayment(offer.id, "", "") end)
    page.m_freeBtn:setVisible(offer.friends > 0)
    page.m_buyBtn:setVisible(offer.friends == 0)
    page.m_freeBtn:onClick(function() L:onBtnFree(offer.id) end)
end

local function fillAdvert(cell, offer)
    cell.m_nameLabel:setString(ui.text(offer.name))
    cell.m_goldLabel:setString(ui.number(offer.gold))
    cell.m_priceLabel:setString(offer.friends > 0 and ui.text("offer_free") or L:getDollarString(offer.dollar, offer.product))
    countDown(cell, offer)
end

-- Answers where the price stands.
function offers.advert(root, text)
    local offer = ui.offer(text)
    local cell = ui.load("GoldExchangeAdv" .. offer.picture .. "LuaCell", L:getInstance():getAdvCellContainer())
    showPicture(cell, root, offer.picture .. "adv", 340, 150)
    fillAdvert(cell, offer)
    cell.m_advertBtn:onClick(function()
        if offer.friends > 0 then L:onBtnFree(offer.id) else L:callPayment(offer.id, "", "") end
    end)
    local size = cell.m_buyArea:getContentSize()
    return cell.m_buyArea:getPositionX(), cell.m_buyArea:getPositionY(), size.width, size.height
end

function offers.updateAdvert(text) fillAdvert(ui.members(L:getInstance():getAdvCell()), ui.offer(text)) end

function offers.icon(root, text)
    local offer = ui.offer(text)
    local icon = ui.load("GoldExchange" .. offer.picture .. "LuaIcon", L:getInstance():getIconContainer())
    showPicture(icon, root, offer.picture .. "icon", 96)
    countDown(icon, offer)
end

return offers
