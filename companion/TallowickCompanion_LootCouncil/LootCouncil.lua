-- A small loot council. The group votes on each important item, by messages between the members' companions.
-- The awards are stored for the desktop.
local core = TallowickCompanionCore
if not core then return end

local ask, textOr, numberOr, ensureTable = core.ask, core.textOr, core.numberOr, core.ensureTable

local MESSAGE_PREFIX = "TWLC1"
local MAX_AWARDS = 500
local MIN_QUALITY = 3
local PRINT_PREFIX = "|cFFD4A853Tallowick LC:|r "

local RESPONSES = {
    { id = "BIS", label = "BiS", priority = 1, colour = { 0.29, 0.87, 0.50 } },
    { id = "MAJOR", label = "Major", priority = 2, colour = { 0.38, 0.65, 0.98 } },
    { id = "MINOR", label = "Minor", priority = 3, colour = { 0.18, 0.83, 0.75 } },
    { id = "OS", label = "OS", priority = 4, colour = { 0.98, 0.75, 0.14 } },
    { id = "PASS", label = "Pass", priority = 5, colour = { 0.61, 0.64, 0.69 } },
}
local responseById = {}
for _, response in ipairs(RESPONSES) do responseById[response.id] = response end

local function responseOf(vote) return responseById[vote.response] or responseById.PASS end

local activeSession
local waitingSessions = {}
local refresh, showWindow, closeWindow

------------------------------------------------------------------------------------------------------------
-- The group. Namesakes exist across realms: rights belong to the full name.

local function ownName() return (core.getUnitName("player")) end

-- The name in the form in which messages have it: with the realm, which is written without blanks and dashes.
-- In WoW Forever it consists of both names of the character, with a blank or a dash between them.
local function fullName(name, realm)
    name = name:gsub(" ", "-")
    if name:find("-", 1, true) then return name end
    realm = textOr(realm) or textOr(ask(GetRealmName), "")
    return name .. "-" .. realm:gsub("[%s%-]", "")
end

local function isLeading(unit)
    return ask(UnitIsGroupLeader, unit) == true or ask(UnitIsGroupAssistant, unit) == true
end

local function isLootManager() return not ask(IsInGroup) or isLeading("player") end

-- The unit and name of the group member who sent a message, and the name that the council shows. If a player
-- from another realm has the same name as somebody here, the realm is added. Nil if the sender is not in the
-- group.
local function findMember(sender)
    local kind = ask(IsInRaid) and "raid" or "party"
    local others = { [ownName() or ""] = true }
    local unit, name, realm
    for index = 1, numberOr(ask(GetNumGroupMembers), 0) do
        local otherName, otherRealm = core.getUnitName(kind .. index)
        if otherName and fullName(otherName, otherRealm) == sender then
            unit, name, realm = kind .. index, otherName, otherRealm
        elseif otherName then
            others[otherName] = true
        end
    end
    return unit, name, realm and others[name] and sender or name
end

-- The game's errors if too many messages were sent, of one kind or in all, or if the newest clients do not
-- allow messages during a boss fight.
local REFUSALS = { [3] = true, [8] = true, [11] = true }

-- Messages that the game has refused wait here in their order.
local outbox = {}
local sendLater

local function sendWaiting()
    while outbox[1] do
        local channel = ask(IsInRaid) and "RAID" or ask(IsInGroup) and "PARTY"
        local result = channel and ask(C_ChatInfo.SendAddonMessage, MESSAGE_PREFIX, outbox[1], channel)
        if REFUSALS[result] then return sendLater(1) end
        table.remove(outbox, 1)
    end
end

sendLater = core.postpone(sendWaiting)

local MAX_LENGTH = 255 -- the game sends no longer messages

local function send(pattern, ...)
    outbox[#outbox + 1] = pattern:format(...)
    sendWaiting()
end

------------------------------------------------------------------------------------------------------------
-- Sessions

-- The id in a text of digits. 0 for any other text and for numbers that cannot be an item.
local function readItemId(text) return text and #text < 10 and tonumber(text:match("^%d+$")) or 0 end

-- Gives a session the item's name in this client's language. Until the game has loaded the item, it has the
-- name from the leader's client. Returns whether the name has changed.
local function learnName(session)
    local before = session.itemName
    session.itemName = textOr((core.getItemInfo(session.item)), before)
    return session.itemName ~= before
end

-- `item` is a link or an id. A link contains more. For example, it tells which kind of ring "of the Bear" it
-- is.
local function newSession(itemId, item, itemName, bossName)
    local session = {
        itemId = itemId, item = item, itemName = textOr(itemName) or "Item #" .. itemId,
        icon = select(5, core.getItemInfoInstant(itemId)),
        bossName = bossName or "", startedAt = time(), votes = {},
    }
    learnName(session)
    return session
end

-- The other players only see one item at a time. They are told about a session when its turn comes.
local function activate(session)
    activeSession = session
    if not session or not isLootManager() then return end
    -- Most items have the same name as all others with their id. For the rest, the raid also needs the link.
    local isSpecial = textOr((core.getItemInfo(session.itemId)), session.itemName) ~= session.itemName
    local item = isSpecial and session.item:match("item:[%-%d:]+") or ""
    local message = ("S|%d|%s|%s"):format(session.itemId, session.itemName, session.bossName)
    local isRoomLeft = item ~= "" and #message + #item < MAX_LENGTH
    send("%s", isRoomLeft and message .. "|" .. item or message)
end

-- Removes a waiting session if another leader has already awarded the item. Both had opened the same corpse.
local function dropWaiting(itemId)
    for index, session in ipairs(waitingSessions) do
        if session.itemId == itemId then return table.remove(waitingSessions, index) end
    end
end

local function activateNext()
    if activeSession then return end
    activate(table.remove(waitingSessions, 1))
    if not activeSession then closeWindow() end
    refresh()
end

local activateNextLater = core.postpone(activateNext)

-- The leader of the last session starts the next one at once. The other leaders wait for a moment, so that
-- the raid is only asked about one item at a time.
local function endSession()
    local ended = activeSession
    activeSession = nil
    if ended.isOwn then return activateNext() end
    dropWaiting(ended.itemId)
    activateNextLater(2)
    refresh()
end

local function startSessionForLink(link, bossName, itemName)
    local itemId = readItemId(textOr(link, ""):match("item:(%d+)"))
    if not core.isModuleActive("lootcouncil") or itemId == 0 then return end
    local session = newSession(itemId, link, itemName, bossName)
    session.isOwn = true -- opened by this player
    if activeSession then
        waitingSessions[#waitingSessions + 1] = session
    else
        activate(session)
    end
    showWindow()
end

-- The boss, as far as it can be found: leaders also target the players about whom they talk.
local function targetName()
    return ask(UnitIsPlayer, "target") == true and "" or textOr((ask(UnitName, "target")), "")
end

-- Badges of Justice. Each raider takes one from the corpse, so there is no vote.
local BADGE = "item:29434:"

-- What the player opens or disenchants comes from an item, and nobody votes on that.
local DROP_SOURCES = { Creature = true, Vehicle = true, GameObject = true }

-- How many pieces of an item from a corpse the council already has. If a loot window is opened again, the
-- remaining items are in other slots.
local broughtPieces = {}

-- Drops whose quality the game does not know yet, because it has not loaded the item.
local unreadDrops = {}

-- What is saved: the awards, and the character who has started the council. That holds as long as the
-- character is in the same group. Without it, loot does not start a vote.
local function savedCouncil() return ensureTable(core.ensureDB(), "lootCouncil") end
local function isCalled() return ask(IsInGroup) and savedCouncil().calledBy == (core.getCharKey()) end

local function isNewDrop(slot, item, shownPieces)
    local source = textOr((ask(GetLootSourceInfo, slot)))
    if not source then return true end
    if not DROP_SOURCES[source:match("^%a+")] then return false end
    local key = source .. item
    shownPieces[key] = (shownPieces[key] or 0) + 1
    if shownPieces[key] <= (broughtPieces[key] or 0) then return false end
    broughtPieces[key] = shownPieces[key]
    return true
end

local function openLoot()
    if not isCalled() or not isLootManager() then return end
    local bossName, shownPieces = targetName(), {}
    for slot = 1, numberOr(ask(GetNumLootItems), 0) do
        local link = textOr((ask(GetLootSlotLink, slot)), "")
        -- Currencies are no items. The name is left out: the link has it only after the item is loaded.
        local item = link:match("item:[%-%d:]*")
        local _, name, _, _, quality = ask(GetLootSlotInfo, slot)
        quality = numberOr(quality) or numberOr(select(3, core.getItemInfo(link)))
        local isWanted = item and (quality or MIN_QUALITY) >= MIN_QUALITY and not item:find(BADGE, 1, true)
        if isWanted and isNewDrop(slot, item, shownPieces) then
            if quality then
                startSessionForLink(link, bossName, name)
            else
                unreadDrops[#unreadDrops + 1] = { link = link, bossName = bossName }
                ask(C_Item.RequestLoadItemDataByID, readItemId(item:match("%d+")))
            end
        end
    end
end

-- The game has loaded an item.
local function readItems()
    if activeSession and learnName(activeSession) then refresh() end
    local drops = unreadDrops
    unreadDrops = {}
    for _, drop in ipairs(drops) do
        local _, link, quality = core.getItemInfo(drop.link)
        if not numberOr(quality) then
            unreadDrops[#unreadDrops + 1] = drop
        elseif quality >= MIN_QUALITY then
            startSessionForLink(link, drop.bossName)
        end
    end
end

local function vote(response)
    if not activeSession then return end
    local name = ownName() or "Unknown"
    activeSession.votes[name] = { response = response.id, note = "", ts = time() }
    send("V|%d|%s|%s|", activeSession.itemId, name, response.id)
    refresh()
end

local function savedAwards() return ensureTable(savedCouncil(), "awards") end

local function award(candidate)
    local session, awards = activeSession, savedAwards()
    awards[#awards + 1] = {
        itemId = session.itemId, itemName = session.itemName, bossName = session.bossName,
        awardedTo = candidate.name, response = candidate.response.id, note = candidate.note,
        awardedBy = ownName() or "Unknown", realm = core.getRealm() or "", ts = time(),
        -- The name of the desktop's ledger that must send the award, if it is known.
        ledger = textOr(TallowickCodexLedger, ""),
    }
    while #awards > MAX_AWARDS do table.remove(awards, 1) end
    send("A|%d|%s|%s|%s", session.itemId, session.itemName, candidate.name, candidate.response.id)
    local _, link = core.getItemInfo(session.item) -- the link of the session may have no name yet
    print(PRINT_PREFIX .. ("Awarded %s to |cFFFFFFFF%s|r (%s)."):format(link or session.itemName,
        candidate.name, candidate.response.label))
    endSession()
end

-- Ends the vote on an item that nobody wants, or that goes to somebody without the companion, and saves
-- nothing. The message is that of an award without a winner, which all versions understand.
local function closeItem()
    if not activeSession then return end
    local name = activeSession.itemName
    send("A|%d|%s||", activeSession.itemId, name)
    print(PRINT_PREFIX .. ("Closed %s without a winner."):format(name))
    endSession()
end

-- Each candidate is listed once, sorted by priority and name.
local function listCandidates()
    local candidates = {}
    for name, given in pairs(activeSession and activeSession.votes or {}) do
        candidates[#candidates + 1] =
            { name = name, response = responseOf(given), note = given.note, vote = given }
    end
    table.sort(candidates, function(one, other)
        if one.response ~= other.response then return one.response.priority < other.response.priority end
        return one.name < other.name
    end)
    return candidates
end

------------------------------------------------------------------------------------------------------------
-- Messages of the other members

local reactions = {
    S = function(_, itemId, itemName, bossName, item)
        -- If two leaders have opened the same corpse, both may start a vote on the same item. Then each keeps
        -- its own session.
        local isOwn = activeSession and activeSession.isOwn and activeSession.itemId == itemId
        if itemId == 0 or isOwn then return end
        -- A running session of this player continues after the other leader's, with its votes.
        if activeSession and activeSession.isOwn and isLootManager() then
            table.insert(waitingSessions, 1, activeSession)
        end
        activeSession = newSession(itemId, item:match("^item:[%-%d:]+$") or itemId, itemName, bossName)
        ask(C_Item.RequestLoadItemDataByID, itemId)
        showWindow()
    end,
    V = function(name, itemId, voter, response, note, calledName)
        if not activeSession or itemId ~= activeSession.itemId then return end
        if voter ~= "" and voter ~= name then return end
        -- After a "|", the game would draw pictures and links. So this character is removed.
        activeSession.votes[calledName] = { response = response, note = note:gsub("|", ""), ts = time() }
        refresh()
    end,
    A = function(_, itemId)
        if activeSession and itemId == activeSession.itemId then return endSession() end
        dropWaiting(itemId)
    end,
}
local leadersOnly = { S = true, A = true }

-- Everybody in the game can send such messages, also as a whisper. So the sender must be in the group.
local function receive(prefix, text, _, sender)
    if prefix ~= MESSAGE_PREFIX or not core.isSafeString(text) or not textOr(sender) then return end
    local kind, itemId, second, third, fourth = text:match("^([^|]+)|([^|]*)|([^|]*)|([^|]*)|?(.*)$")
    sender = fullName(sender)
    if not reactions[kind] or sender == fullName(ownName() or "") then return end
    local member, name, calledName = findMember(sender)
    if not member or leadersOnly[kind] and not isLeading(member) then return end
    reactions[kind](name, readItemId(itemId), second, third, fourth, calledName)
end

------------------------------------------------------------------------------------------------------------
-- Window

local DARK = { 0.045, 0.055, 0.085, 0.96 }
local SHADES = { { 1, 1, 1, 0.03 }, { 1, 1, 1, 0.07 } }
local MAX_ROWS = 8
local window

-- A vote or the next item may come in just before a player clicks, and a double click would end two votes. So
-- these buttons do nothing until they have belonged to the same vote or item for a moment.
local SETTLING_SECONDS = 0.5

local function addDecision(parent, width, text, decide)
    local button = core.addButton(parent, width, text, function(button)
        if GetTime() - button.since >= SETTLING_SECONDS then decide() end
    end)
    button:SetHeight(20)
    button.since = GetTime()
    return button
end

local function setSubject(button, subject)
    if button.subject ~= subject then button.subject, button.since = subject, GetTime() end
end

local function addColumn(row, x, width)
    local text = core.addText(row, "GameFontHighlightSmall", "")
    text:SetPoint("LEFT", x, 0)
    text:SetSize(width, 20)
    text:SetWordWrap(false)
    return text
end

local function createRow(index)
    local row = CreateFrame("Frame", nil, window)
    row:SetSize(406, 26)
    row:SetPoint("TOPLEFT", 12, -56 - (index - 1) * 28)
    local shade = row:CreateTexture(nil, "BACKGROUND")
    shade:SetAllPoints()
    core.setSolidTex(shade, unpack(SHADES[index % 2 + 1]))
    row.name = addColumn(row, 6, 120)
    row.response = addColumn(row, 130, 60)
    row.note = addColumn(row, 194, 138)
    row.award = addDecision(row, 62, "Award", function() award(row.candidate) end)
    row.award:SetPoint("RIGHT", -4, 0)
    return row
end

local function createWindow()
    if window then return end
    window = core.makeDialog("TallowickLootCouncilFrame", 430, 320, DARK)
    window.icon = window:CreateTexture(nil, "ARTWORK")
    window.icon:SetSize(34, 34)
    window.icon:SetPoint("TOPLEFT", 12, -12)
    window.title = core.addText(window, "GameFontNormal", "")
    window.title:SetPoint("TOPLEFT", 54, -13)
    window.title:SetTextColor(0.96, 0.77, 0.26)
    window.subtitle = core.addText(window, "GameFontHighlightSmall", "")
    window.subtitle:SetPoint("TOPLEFT", 54, -31)
    window.subtitle:SetWidth(286)
    window.subtitle:SetWordWrap(false)
    window.subtitle:SetTextColor(0.65, 0.68, 0.74)

    window.close = addDecision(window, 76, "No Winner", closeItem)
    window.close:SetPoint("TOPRIGHT", -8, -33)

    window.rows = {}
    for index = 1, MAX_ROWS do window.rows[index] = createRow(index) end
    window.responses = {}
    for index, response in ipairs(RESPONSES) do
        local button = addDecision(window, 76, response.label, function() vote(response) end)
        window.responses[index] = button
        button:SetHeight(24)
        button:SetPoint("BOTTOMLEFT", 12 + (index - 1) * 82, 12)
        button.label:SetTextColor(unpack(response.colour))
    end
end

local function refreshHeader()
    local session = activeSession
    if not session then
        window.title:SetText("Tallowick Loot Council")
        window.subtitle:SetText("No active item — /twlc add <item> or open boss loot")
        window.icon:SetTexture("Interface\\Icons\\INV_Misc_Coin_02")
        return
    end
    window.title:SetText(textOr(session.itemName, "Unknown Item"))
    local boss = session.bossName ~= "" and session.bossName .. " · " or ""
    window.subtitle:SetText(boss .. "Click Award to record winner")
    window.icon:SetTexture(session.icon or "Interface\\Icons\\INV_Misc_QuestionMark")
end

function refresh()
    if not window then return end
    refreshHeader()
    local candidates, canAward = listCandidates(), isLootManager()
    window.close:SetShown(canAward and activeSession ~= nil)
    setSubject(window.close, activeSession)
    for _, button in ipairs(window.responses) do setSubject(button, activeSession) end
    for index, row in ipairs(window.rows) do
        local candidate = candidates[index]
        row:SetShown(candidate ~= nil)
        row.candidate = candidate
        if candidate then
            row.name:SetText(candidate.name)
            row.response:SetText(candidate.response.label)
            row.response:SetTextColor(unpack(candidate.response.colour))
            row.note:SetText(candidate.note)
            row.award:SetShown(canAward)
            setSubject(row.award, candidate.vote)
        end
    end
end

local isOpenedByPlayer

function showWindow(isByPlayer)
    createWindow()
    isOpenedByPlayer = isByPlayer or window:IsShown() and isOpenedByPlayer
    window:Show()
    refresh()
end

-- When all items are awarded, the window closes, unless the player has opened it.
function closeWindow()
    if window and not isOpenedByPlayer then window:Hide() end
end

------------------------------------------------------------------------------------------------------------
-- Slash command and events

SLASH_TALLOWICKLC1 = "/twlc"
SlashCmdList.TALLOWICKLC = function(text)
    if not core.isModuleActive("lootcouncil") then
        return core.say("Loot Council module is disabled. Type |cFFD4A853/tc enable lootcouncil|r.")
    end
    local word, argument = text:match("^%s*(%S*)%s*(.-)%s*$")
    word = word:lower()
    if word ~= "history" and ask(IsInGroup) and isLootManager() then
        savedCouncil().calledBy = core.getCharKey()
    end
    if word == "add" and argument:find("item:", 1, true) then
        startSessionForLink(argument, targetName())
    elseif word == "history" then
        print(PRINT_PREFIX .. ("%d saved award(s) ready for Desktop sync."):format(#savedAwards()))
    elseif window and window:IsShown() then
        window:Hide()
    else
        showWindow(true)
    end
end

core.registerModule("lootcouncil", {
    onDisable = function()
        if window then window:Hide() end
    end,
})
ask(C_ChatInfo and C_ChatInfo.RegisterAddonMessagePrefix, MESSAGE_PREFIX)

local events = { LOOT_OPENED = openLoot, ITEM_DATA_LOAD_RESULT = readItems, CHAT_MSG_ADDON = receive }
function events.GROUP_ROSTER_UPDATE() refresh() end -- the present leader may award the items
-- Old sessions must be removed, or the loot of the next group would have to wait for them.
function events.GROUP_LEFT()
    savedCouncil().calledBy = nil
    activeSession, waitingSessions, unreadDrops = nil, {}, {}
    closeWindow()
    refresh()
end
-- After a lost connection, the leader's council continues. The player may have left the group meanwhile, but
-- the game only tells that a moment later.
local forgetFormerGroup = core.postpone(function()
    if not ask(IsInGroup) then savedCouncil().calledBy = nil end
end)
function events.PLAYER_ENTERING_WORLD(isLogin)
    if isLogin then forgetFormerGroup(10) end
end
core.listen(events, function(event, ...)
    if core.isModuleActive("lootcouncil") then events[event](...) end
end)
