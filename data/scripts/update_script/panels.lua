-- Windows that keep themselves up to date, and the messages that native code sends them.
local L, ui = LuaController, require("ui")
local panels = {}

-- A global: a new package reads this module anew while windows are open.
ScriptPanels = ScriptPanels or {}

local function forgetClosed()
    for view in pairs(ScriptPanels) do
        if cc.isNull(view) then ScriptPanels[view] = nil end
    end
end

-- A window of that layout, not yet open. `fill` gets its members each time it comes on screen.
function panels.make(name, fill)
    local view = L:createPopupBaseView()
    view:setName(name)
    L:autoDoResourceItemIcon(view)
    local members = ui.load(name, view)
    local size = members.root:getContentSize()
    view:setContentSize(size.width, size.height)
    view:onShown(function() fill(members, view) end)
    return view
end

-- `build` answers the function that brings the window up to date: it is called twice a second, and with the name of each message.
function panels.page(name, title, build)
    forgetClosed()
    return panels.make(name, function(members, view)
        if ScriptPanels[view] then return ScriptPanels[view]() end
        ScriptPanels[view] = build(members)
        ui.every(members.root, 0.5, ScriptPanels[view])
    end):setTitleName(ui.text(title))
end

-- Answers how many windows have heard it.
function panels.tell(json)
    forgetClosed()
    local message, open = ui.decode(json), {}
    for view, update in pairs(ScriptPanels) do
        if message and view:isRunning() then open[#open + 1] = update end
    end
    for _, update in ipairs(open) do update(message.cmd) end
    return #open
end

return panels
