-- The windows of the hire camp and the rescue station. This file runs anew before each call, so the work is in modules.
local hire, panels, rescue, soldiers = require("hire"), require("panels"), require("rescue"), require("soldiers")

showHireArmyView, showRescueView = hire.window, rescue.window
showAllHireSoldiers, addSoldierInfoView = soldiers.list, soldiers.details
recvNetMessage = panels.tell
