-- The random gift: an offer that can be drawn anew.
local L, ui = LuaController, require("ui")
local gift = {}

function gift.refresh(root, text)
    local holder = L:getInstance():getSaleViewContainer()
    local page = holder and holder:findByName("RandomGiftView")
    if page then ui.showOffer(ui.members(page), ui.offer(text), "RandomGiftCell") end
end

function gift.show(root, text)
    local host = L:getInstance()
    local page = ui.load("RandomGiftView", host:getSaleViewContainer())
    page.root:setName("RandomGiftView")
    page.m_drawBtn:onClick(function() L:getRandPackage() end)
    page.m_buyBtn:onClick(function()
        if not host:getIsPaying() then L:callPayRandRackage() end
    end)
    gift.refresh(root, text)
end

function gift.icon(root, text)
    local icon = ui.load("RandomGiftIcon", L:getInstance():getIconContainer())
    icon.m_goldLabel:setString(ui.number(ui.offer(text).gold))
    icon.m_box:runAction(cc.RepeatForever:create(cc.Sequence:create({cc.MoveBy:create(0.6, 0, 6), cc.MoveBy:create(0.6, 0, -6)})))
end

return gift
