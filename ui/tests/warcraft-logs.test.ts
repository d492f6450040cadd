import { expect, test } from "vitest";
import type { WclAuthStatus, WclReportAnalysis, WtfCharacter } from "../src/bridge/records";
import { spaced } from "../src/pages/warcraft-logs/parts";
import { freshStores, later, settled } from "./interface";

const connected: WclAuthStatus = {
  configured: true,
  source: "env",
  clientIdPreview: "a1b2…e5f6",
  verified: true,
  limitPerHour: 3600,
  pointsSpentThisHour: 1200.4,
  pointsResetInSec: 60,
  rankingLimitPerHour: 250,
  rankingPointsSpentThisHour: 117,
  error: null,
};
const elodwen: WtfCharacter = {
  name: "Elodwen",
  realm: "Sylvanas",
  classFile: "WARLOCK",
  level: 60,
  account: "ONE",
  wclCharacterId: 7001,
};

async function freshWarcraftLogs() {
  const stores = await freshStores();
  const { core } = stores;
  core.answers.get_wcl_auth_status = () => connected;
  core.answers.save_wcl_credentials = ({ clientId }) => ({ ...connected, configured: Boolean(clientId) });
  core.answers.discover_wtf_characters = () => [elodwen];
  return {
    ...stores,
    connection: await import("../src/state/warcraft-logs/connection"),
    coach: await import("../src/state/warcraft-logs/coach"),
    scorecard: await import("../src/state/warcraft-logs/scorecard"),
  };
}

test("the connection says what is left, and what is wrong", async () => {
  const { core, connection, scorecard } = await freshWarcraftLogs();
  expect(connection.needsSetup.value).toBe(true);
  await scorecard.openClient();
  expect([connection.needsSetup.value, connection.pointsLeft.value]).toEqual([false, 2400]);
  expect(connection.rankingPointsLeft.value).toBe(133);
  expect(scorecard.lookup.value).toMatchObject({ name: "Elodwen", realm: "Sylvanas", characterId: 7001 });

  core.answers.get_wcl_auth_status = () => ({ ...connected, verified: false, error: "The line is cut." });
  await connection.checkConnection();
  expect([connection.needsSetup.value, connection.problem.value]).toEqual([false, "The line is cut."]);
  const rejected = { ...connected, verified: false, error: "Rejected", rejected: true };
  core.answers.get_wcl_auth_status = () => rejected;
  await connection.checkConnection();
  expect([connection.needsSetup.value, connection.problem.value]).toEqual([true, "Rejected"]);
});

test("classes and specializations are written as players know them", () => {
  expect(["DeathKnight", "BeastMastery", "Mage"].map(spaced)).toEqual([
    "Death Knight",
    "Beast Mastery",
    "Mage",
  ]);
});

test("credentials are only sent as a pair", async () => {
  const { core, connection, toast } = await freshWarcraftLogs();
  connection.type("wclClientId", "id");
  await connection.saveCredentials();
  expect(toast.text.value).toBe("Paste both your Client ID and Client Secret first.");
  expect(core.called("save_wcl_credentials")).toEqual([]);
  connection.type("wclClientSecret", " secret ");
  await connection.saveCredentials();
  expect(core.called("save_wcl_credentials")).toEqual([
    { clientId: "id", clientSecret: "secret", flavor: "retail" },
  ]);
  expect(core.config, "saved, however long Warcraft Logs takes").toMatchObject({ wclClientId: "id" });
  expect(toast.text.value).toBe("Connected to Warcraft Logs v2 API!");
});

test("a report is analysed for whom it found, and its pulls are filtered", async () => {
  const { core, coach } = await freshWarcraftLogs();
  await coach.analyzeReport("  ");
  expect(coach.analysis.problem.value).toBe("Paste a Warcraft Logs report URL or 16-character report code.");
  expect(core.called("analyze_wcl_report")).toEqual([]);

  const pulls = [false, true, true].map((kill, at) => ({ fightId: at + 1, kill }));
  core.answers.analyze_wcl_report = () =>
    ({ code: "abc", selectedPlayer: { name: "Elodwen" }, pulls }) as unknown as WclReportAnalysis;
  await coach.analyzeReport(" abc ");
  expect([coach.input.value, coach.playerName.value, coach.expandedPull.value]).toEqual([
    "abc",
    "Elodwen",
    2,
  ]);
  expect(core.called("get_wcl_auth_status").length).toBe(1); // the used points
  coach.pullFilter.value = "wipes";
  expect(coach.shownPulls.value.map(({ fightId }) => fightId)).toEqual([1]);

  // The filter must not hide the pull to which a link leads.
  const linked = { code: "abc", selectedPlayer: { name: "Elodwen" }, pulls, linkedFightId: 3 };
  core.answers.analyze_wcl_report = () => linked as unknown as WclReportAnalysis;
  await coach.analyzeReport("https://www.warcraftlogs.com/reports/abc#fight=3");
  expect([coach.expandedPull.value, coach.shownPulls.value.length]).toEqual([3, 3]);

  // The next player of the same raid is shown in the same pull, if he was there.
  const others = { ...linked, linkedFightId: null };
  core.answers.analyze_wcl_report = () => others as unknown as WclReportAnalysis;
  await coach.analyzeReport("abc", "Maerwyn");
  expect(coach.expandedPull.value).toBe(3);
  core.answers.analyze_wcl_report = () =>
    ({ ...others, pulls: pulls.slice(0, 2) }) as unknown as WclReportAnalysis;
  await coach.analyzeReport("abc", "Torgrimm");
  expect(coach.expandedPull.value).toBe(2);

  core.answers.analyze_wcl_report = () => {
    throw "Error: Report not found";
  };
  await coach.analyzeReport();
  expect([coach.analysis.problem.value, coach.analysis.value?.code]).toEqual(["Report not found", "abc"]);
});

test("whoever is typed is not the character found before, and lives where the player does", async () => {
  const { core, scorecard } = await freshWarcraftLogs();
  core.answers.read_market_region = () => "kr";
  core.answers.fetch_wcl_character_profile = ({ name }) => ({
    id: 7001,
    name,
    serverName: "Sylvanas",
    region: "EU",
    zoneId: 9,
  });
  await scorecard.openClient();
  scorecard.type({ name: "Somebody" });
  await scorecard.loadProfile();
  await settled();
  expect(core.called("fetch_wcl_character_profile")[0]).toMatchObject({
    characterId: null,
    name: "Somebody",
    region: "kr",
  });
  expect(scorecard.lookup.value).toMatchObject({ characterId: 7001, region: "eu", zoneId: 9 });
  expect(core.called("get_wcl_auth_status").length, "when opened, and for the used points").toBe(2);

  scorecard.type({ name: " " });
  await scorecard.loadProfile();
  expect(scorecard.profile.problem.value).toMatch(/^Select a detected character/);

  // After an error, the profile of another character must not be shown.
  core.answers.fetch_wcl_character_profile = () => {
    throw "Character not found";
  };
  await scorecard.loadCharacter({ ...elodwen, name: "Maerwyn", wclCharacterId: null });
  expect([scorecard.lookup.value.name, scorecard.shownProfile.value]).toEqual(["Maerwyn", null]);
});

test("what is typed while a slow answer is on its way stays", async () => {
  const { core, coach, scorecard } = await freshWarcraftLogs();
  await scorecard.openClient();
  const answers = [later<unknown>(), later<unknown>()];
  core.answers.analyze_wcl_report = () => answers[0]!.promise;
  core.answers.fetch_wcl_character_profile = () => answers[1]!.promise;
  const asked = [coach.analyzeReport("abc"), scorecard.loadProfile()];
  coach.input.value = "the next report";
  coach.playerName.value = "Maer";
  scorecard.type({ name: "Maer" });
  answers[0]!.answer({ code: "abc", selectedPlayer: { name: "Elodwen" }, pulls: [] });
  answers[1]!.answer({
    id: 7001,
    name: "Elodwen",
    serverName: "Sylvanas",
    region: "EU",
    webUrl: "",
    zoneId: 9,
  });
  await Promise.all(asked);
  expect([coach.input.value, coach.playerName.value]).toEqual(["the next report", "Maer"]);
  expect(scorecard.lookup.value).toMatchObject({ name: "Maer", characterId: null });
  expect([coach.analysis.value?.code, scorecard.profile.value?.id]).toEqual(["abc", 7001]);
});

test("another game client begins with its own character, and who comes back finds what was typed", async () => {
  const { core, clients, coach, scorecard } = await freshWarcraftLogs();
  core.answers.discover_wtf_characters = ({ client }) =>
    client.flavor === "retail" ? [elodwen] : [{ ...elodwen, name: "Maerwyn", wclCharacterId: null }];
  await scorecard.openClient();
  scorecard.type({ name: "Somebody", region: "eu" });
  await scorecard.openClient();
  expect(scorecard.lookup.value.name).toBe("Somebody");
  clients.select(core.clients[1]!.id);
  await scorecard.openClient();
  expect(scorecard.lookup.value).toMatchObject({ name: "Maerwyn", characterId: null, region: "eu" });
  expect(coach.playerName.value).toBe("Maerwyn");
});

test("a name with a realm only means the character of that realm", async () => {
  const { isCalled } = await import("../src/state/warcraft-logs/characters");
  const character = { ...elodwen, realm: "Azjol-Nerub" };
  const told = ["elodwen", "Elodwen-AzjolNerub", "Elodwen-Sylvanas"];
  expect(told.map((name) => isCalled(character, name))).toEqual([true, true, false]);
});
