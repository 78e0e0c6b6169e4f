-- The package: offers, events and the chat's notices. This file runs anew before each call, so the work is in modules.
local offers, events, gift = require("offers"), require("events"), require("gift")

function __G__TRACKBACK__(message) return debug.traceback(tostring(message), 2) end

showGoldExchangeView = offers.page
createGoldExchangeAdvCell, createGoldExchangeAdvCell1, updateGoldExchangeAdvCell = offers.advert, offers.advert, offers.updateAdvert
createGoldExchangeIcon = offers.icon
showGoldRandView, refreshRandView, createExchangeRandIcon = gift.show, gift.refresh, gift.icon

createActivityView, createActivityRwdView = events.page, events.rewards
createActivityAdCell, createActivityListCellSprite = events.advert, events.icon
addChatNotice = events.notice
