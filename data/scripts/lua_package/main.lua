-- What works before anything was downloaded. This file runs anew before each call.
local gift = require("gift")

showGoldRandView, refreshRandView, createExchangeRandIcon = gift.show, gift.refresh, gift.icon
