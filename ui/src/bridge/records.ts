// Made from the core's records, events and commands. To renew it when they change:
// cmake --build --preset release --target records
import { invoke } from "./shell";

export interface AbilityRow {
  spellId: number;
  name: string;
  total: number;
  overheal: number;
  hits: number;
  crits: number;
  glancing: number;
  crushing: number;
  misses: number;
  dodges: number;
  parries: number;
  maxHit: number;
  isPet: boolean;
}

export interface AccountAuthStatus {
  loggedIn: boolean;
  user: TallowickAuthUser | null;
  serverUrl: string;
  serverBnetConfigured: boolean;
  loginUrl: string;
  callbackUrl: string;
}

export interface ActiveOtaUi {
  version: string;
  js: string;
  css: string;
}

export interface AddonDetails {
  provider: Provider;
  externalId: string;
  name: string;
  author: string;
  summary: string;
  description: string;
  downloadCount: number;
  thumbnailUrl: string | null;
  websiteUrl: string | null;
  manualDownloadUrl: string | null;
  sourceUrl: string | null;
  lastUpdated: string | null;
  categories: string[];
  gameVersions: string[];
  screenshots: AddonScreenshot[];
  allowModDistribution: boolean;
  latestVersion: string | null;
  latestFileId: string | null;
  files: AddonFileEntry[];
}

export interface AddonFileEntry {
  fileId: string;
  displayName: string;
  gameVersion: string;
  releaseType: ReleaseChannel;
}

export interface AddonHealthIssue {
  folderName: string;
  kind: string;
  reason: string;
}

export interface AddonPackToPublish {
  localPackId?: string | null;
  serverPackId?: string | null;
  name: string;
  tagline: string;
  description: string;
  flavor: Flavor;
  version: string;
  tags: string[];
  addons: ExportedAddonEntry[];
}

export interface AddonProgress {
  key: string;
  stage: string;
  percent: number | null;
}

export interface AddonScreenshot {
  title: string;
  thumbnailUrl: string;
  url: string;
}

export interface AddonSearchProgress {
  key: string;
  results: AddonSearchResult[];
  silent: Provider[];
}

export interface AddonSearchResult {
  provider: Provider;
  externalId: string;
  name: string;
  author: string;
  summary: string;
  downloadCount: number;
  thumbnailUrl: string | null;
  websiteUrl: string | null;
  manualDownloadUrl: string | null;
  sourceUrl: string | null;
  latestVersion: string | null;
  latestFileId: string | null;
  allowModDistribution: boolean;
  installed: boolean;
  categories: string[];
  gameVersions: string[];
  lastUpdated: string | null;
  screenshots: AddonScreenshot[];
  hasBuild: BuildForGame;
  folders: string[];
}

export type AddonStatus = "up_to_date" | "update_available" | "pinned" | "manual_download_required" | "unknown";

export interface ApiKeyStatus {
  configured: boolean;
  source: string;
}

export interface AppConfig {
  curseforgeApiKey: string | null;
  customPaths: string[];
  selectedClientId: string | null;
  defaultChannel: ReleaseChannel;
  closeToTray: boolean;
  preferredProvider: Provider;
  autoBackupWtf: boolean;
  cloudSyncWtfBackups: boolean;
  backgroundCheckMinutes: number;
  autoUpdateInBackground: boolean;
  clientOrder: string[];
  favoriteClientId: string | null;
  awayFavoriteId?: string | null;
  customPacks: CustomAddonPack[];
  customMarketLists: CustomMarketList[];
  hiddenStapleIds: number[];
  extraStapleItems: MarketListItem[];
  marketServerUrl: string | null;
  marketRegion: string;
  marketRegionChosen: boolean;
  marketRuleset: string;
  marketSelectedRealms: Record<string, string>;
  wclClientId: string | null;
  wclClientSecret: string | null;
  wclLinkedCharacters: WclLinkedCharacter[];
  wclRecentReports: WclSavedReport[];
  authSession?: TallowickAuthSession | null;
}

export interface ArchivedLogFile {
  path: string;
  fileName: string;
  sizeBytes: number;
  modifiedUnix: number;
  firstLine: string;
  reportCode?: string | null;
}

export interface BnetLoginPoll {
  status: BnetLoginStatus;
  auth: AccountAuthStatus | null;
  error: string | null;
}

export interface BnetLoginStart {
  authorizeUrl: string;
  pollToken: string;
  callbackUrl: string;
  expiresIn: number;
}

export type BnetLoginStatus = "pending" | "complete" | "expired" | "error";

export interface BuffRow {
  spellId: number;
  name: string;
  uptimePct: number;
  applications: number;
  isConsumable: boolean;
  isWorldBuff: boolean;
}

export type BuildForGame = "yes" | "of_retail" | "perhaps" | "no";

export interface CharacterGuide {
  madeFor?: string | null;
  strangersRace?: string | null;
  strangersSide?: string | null;
  isInOrder: boolean;
  paths: GuidePath[];
  chapters: GuideChapter[];
  classGuides: GuideClassPlan[];
  steps: GuideStep[];
}

export interface CloudWtfBackupListResponse {
  backups: CloudWtfBackupSummary[];
  totalBytes: number;
  maxBackupsPerFlavor: number;
  maxBytesPerBackup: number;
}

export interface CloudWtfBackupSummary {
  id: string;
  flavor: string;
  flavorDir: string;
  clientName: string;
  label: string;
  sha256: string;
  sizeBytes: number;
  machineName: string;
  machineOs: string;
  machineArch: string;
  machineId: string;
  appVersion: string;
  originalTs: number;
  uploadedAt: number;
  deduplicated: boolean;
}

export interface CoachTip {
  severity: string;
  category: string;
  targetPlayer: string | null;
  title: string;
  detail: string;
  marketQuery?: string | null;
}

export interface CodexSyncStatus {
  localItemsTracked: number;
  localQuestsTracked: number;
  localNpcsTracked: number;
  localObjectsTracked: number;
  localSpellsTracked: number;
  uploadedItems: number;
  uploadedQuests: number;
  uploadedNpcs: number;
  uploadedObjects: number;
  uploadedSpells: number;
  uploadedDropSamples: number;
  uploadedCharacters: number;
  requiresAuth: boolean;
  pendingItems: number;
  pendingQuests: number;
  pendingNpcs: number;
  pendingObjects: number;
  pendingSpells: number;
  pendingDropSamples: number;
  clientId?: string | null;
  fileSha256?: string | null;
  batchSha256?: string | null;
  lastUploadedAt?: number | null;
}

export interface CombatLogPreview {
  sourcePath: string;
  overview: LogReport;
  fights: FightDetail[];
}

export interface CombatLogsOverview {
  logsDir: string;
  archiveDir: string;
  advancedLoggingEnabled: boolean;
  files: LocalLogFile[];
  archives: ArchivedLogFile[];
}

export interface CommunityPackDetailPayload {
  pack: CommunityPackSummary;
  payload: unknown;
}

export interface CommunityPackListPayload {
  total: number;
  packs: CommunityPackSummary[];
}

export interface CommunityPackSearch {
  kind?: string | null;
  flavor?: string | null;
  faction?: string | null;
  query: string;
  sort: string;
  mineOnly: boolean;
}

export interface CommunityPackSummary {
  id: string;
  kind: string;
  slug: string;
  authorUserId: number;
  authorName: string;
  name: string;
  tagline: string;
  description: string;
  flavor: string;
  faction: string;
  version: string;
  tags: string[];
  itemCount: number;
  downloads: number;
  createdAt: number;
  updatedAt: number;
  isOwner: boolean;
}

export interface CooldownProfit {
  name: string;
  matchKey: string;
  profession: string;
  outputCopper: number;
  reagentCopper: number;
  profitCopper: number;
  reagentsSummary: string;
  oldPrices: OldPrice[];
}

export type CurseForgeKeyState = "accepted" | "missing" | "refused" | "unknown" | "busy";

export interface CustomAddonPack {
  id: string;
  name: string;
  tagline: string;
  flavor: Flavor;
  addons: ExportedAddonEntry[];
  serverId?: string | null;
  author?: string | null;
  version?: string | null;
  tags?: string[];
  downloads?: number | null;
  updatedAt?: number | null;
}

export interface CustomMarketList {
  id: string;
  name: string;
  items: MarketListItem[];
}

export interface DeathEvent {
  offsetMs: number;
  kind: string;
  sourceName: string;
  abilityName: string;
  spellId: number;
  amount: number;
  overkill: number;
  crit: boolean;
  crushing: boolean;
}

export interface DeathRecord {
  playerName: string;
  playerClass: string;
  offsetMs: number;
  killingSource: string;
  killingAbility: string;
  killingAmount: number;
  events: DeathEvent[];
}

export interface DeepLinkInstall {
  addonId: string;
  fileId: string | null;
}

export interface EventPage {
  hasRawLog: boolean;
  totalMatched: number;
  offset: number;
  limit: number;
  events: EventRow[];
}

export interface EventQuery {
  startLine?: number | null;
  endLine?: number | null;
  eventType?: string | null;
  actor?: string | null;
  q?: string | null;
  offset?: number | null;
  limit?: number | null;
}

export interface EventRow {
  lineNo: number;
  timestamp: string;
  subevent: string;
  sourceName: string;
  destName: string;
  spellId: number;
  spellName: string;
  amount: number | null;
  detail: string;
  rawLine: string;
}

export interface ExportedAddonEntry {
  provider: Provider;
  externalId: string;
  name: string;
}

export interface ExportedAddonPack {
  version: number;
  flavor: Flavor;
  name: string | null;
  tagline: string | null;
  addons: ExportedAddonEntry[];
}

export interface FightDetail {
  summary: FightSummary;
  bucketSec: number;
  timelineDps: number[];
  timelineHps: number[];
  players: PlayerSummary[];
  deaths: DeathRecord[];
  mechanics: MechanicEvent[];
  needsFullKit: boolean;
  coachTips: CoachTip[];
  replayBounds: ReplayBounds | null;
  replayFrames: ReplayFrame[];
}

export interface FightSummary {
  fightId: number;
  encounterId: number;
  name: string;
  isBoss: boolean;
  kill: boolean;
  startOffsetMs: number;
  durationMs: number;
  raidSize: number;
  raidDps: number;
  raidHps: number;
  totalDamage: number;
  totalHealing: number;
  deathsCount: number;
  rawStartLine: number;
  rawEndLine: number;
  unfinished?: boolean | null;
}

export type Flavor = "retail" | "classic" | "classic_era" | "classic_anniversary" | "forever" | "retail_ptr" | "retail_beta" | "classic_ptr" | "unknown";

export type Game = "retail" | "mists" | "burning_crusade" | "era" | "forever";

export interface GameFacts {
  name: string;
  letter: string;
  expansion: number;
  logProject: number;
  lastLevel: number;
  questLog: number;
  logsExpansion: number;
}

export interface GithubAppUpdate {
  currentVersion: string;
  latestVersion: string;
  releaseUrl: string;
  downloadUrl: string | null;
  notes: string;
}

export interface GuideActiveQuestLive {
  questId: number;
  complete: boolean;
  objectivesText?: string | null;
  items?: Record<string, number>;
}

export interface GuideAudience {
  starts?: string[] | null;
  legs?: string[] | null;
  races?: string[] | null;
  classes?: string[] | null;
  specs?: string[] | null;
  excludeClasses?: string[] | null;
  anyOf?: GuideAudience[] | null;
}

export interface GuideCardDetail {
  label?: string | null;
  text: string;
}

export interface GuideChapter {
  id: string;
  title: string;
  status?: string | null;
}

export interface GuideCharacterRecord {
  id: string;
  name: string;
  realm?: string | null;
  charKey?: string | null;
  clientId?: string | null;
  flavor?: Flavor | null;
  guid?: string | null;
  settings: GuideRouteSettings | null;
  progress: Record<string, string>;
  stepNotes: Record<string, string>;
  history: Record<string, string>[];
  redoHistory: Record<string, string>[];
  updatedAt: number;
  live?: GuideCompanionLive | null;
  undo?: Record<string, string>[];
  redo?: Record<string, string>[];
  keptOpen?: string[];
  chosen?: string | null;
  markTimes?: MarkTimes | null;
  settingsAt?: number | null;
  packs?: Record<string, PackMarks>;
}

export interface GuideClassPlan {
  class: string;
  defaultSpec: string;
  specs: GuideSpecPlan[];
}

export interface GuideCompanionLive {
  charKey: string;
  name: string;
  realm: string;
  classFile: string;
  raceKey?: string | null;
  unknownRace?: string | null;
  faction?: string | null;
  level: number;
  xp?: number | null;
  xpMax?: number | null;
  zone?: string | null;
  subZone?: string | null;
  x?: number | null;
  y?: number | null;
  lastSeen: number;
  bindLocation?: string | null;
  completedQuestIds: number[];
  activeQuests: GuideActiveQuestLive[];
}

export interface GuideDataset {
  id: string;
  title: string;
  sourceRevision?: string | null;
  paths: GuidePath[];
  chapters: GuideChapter[];
  classGuides: GuideClassPlan[];
  steps: GuideStep[];
}

export interface GuideLeftOut {
  steps: string[];
  waiting?: string[];
  questsInLog: string[];
}

export interface GuideLevelTraining {
  level: number;
  priority: string;
  train: string[];
  skip: string[];
  tip?: string | null;
}

export interface GuideLocation {
  name: string;
  zone: string;
  purpose?: string | null;
  sourceUrl?: string | null;
  coordinates?: number[] | null;
  area?: number[] | null;
  note?: string | null;
  essential?: boolean | null;
  entityId?: number | null;
  entityType?: string | null;
  audience?: GuideAudience | null;
  proof?: GuidePartProof[] | null;
}

export interface GuideOptionalInstructions {
  title: string;
  steps: string[];
}

export interface GuideOrderRule {
  audience?: GuideAudience | null;
  stepId: string;
}

export interface GuidePartProof {
  questId?: number | null;
  item?: number | null;
  count?: number | null;
  madeInto?: number | null;
  line?: number | null;
}

export interface GuidePath {
  id: string;
  kind?: string | null;
  title: string;
  description: string;
}

export interface GuideQuestObjective {
  quest: string;
  questId?: number | null;
  sourceUrl?: string | null;
  action: string;
  instruction?: string | null;
  requirements: string[];
  audience?: GuideAudience | null;
  proof?: GuidePartProof[] | null;
  comesLast?: boolean | null;
}

export interface GuideQuestTracking {
  variants: GuideTrackerVariant[];
}

export interface GuideRouteSettings {
  race: string;
  class: string;
  start: string;
  spec?: string;
}

export interface GuideSpecPlan {
  id: string;
  name: string;
  shortName: string;
  roleTag: string;
  whyThisSpec: string;
  weaponProgression: string;
  rotationSummary: string;
  goldRules: string[];
  talents: GuideTalentBracket[];
  training: GuideLevelTraining[];
}

export interface GuideStatePayload {
  companionInstalled: boolean;
  companionGuideReady: boolean;
  guideSource: string;
  guideRevision: string;
  activePackId: string;
  activePackName: string;
  lastCharacterId: string | null;
  characters: GuideCharacterRecord[];
  syncNote?: string | null;
  leftOut: GuideLeftOut;
  upNext: GuideUpNext;
  canCatchUp: boolean;
  number: number;
}

export interface GuideStep {
  id: string;
  text: string;
  textVariants?: GuideTextVariant[] | null;
  cardTitle?: string | null;
  cardDetails?: GuideCardDetail[] | null;
  section: string;
  chapter?: string | null;
  path?: string | null;
  category: string;
  secondaryCategories: string[];
  conditions: string[];
  noteLabel: string;
  audience?: GuideAudience | null;
  orderAfter?: GuideOrderRule[] | null;
  orderBefore?: string | null;
  completionFrom?: string[] | null;
  questId?: number | null;
  questIds?: number[] | null;
  questObjectives?: GuideQuestObjective[] | null;
  showQuestObjectives?: boolean | null;
  questTracking?: GuideQuestTracking | null;
  incidentalText?: string | null;
  playerNote?: string | null;
  optionalInstructions?: GuideOptionalInstructions | null;
  locationSummary?: string | null;
  locationNote?: string | null;
  locations?: GuideLocation[] | null;
  professionMilestone?: string | null;
  sourceUrl?: string | null;
  targetLevel?: number | null;
  essential?: boolean | null;
}

export interface GuideTalentBracket {
  startLevel: number;
  endLevel: number;
  tree: string;
  talent: string;
  points: string;
  note: string;
}

export interface GuideTextVariant {
  audience?: GuideAudience | null;
  text: string;
}

export interface GuideTrackerQuest {
  id: number;
  name: string;
}

export interface GuideTrackerVariant {
  audience?: GuideAudience | null;
  quests: GuideTrackerQuest[];
}

export interface GuideUpNext {
  steps: string[];
  level?: number | null;
}

export interface InstalledAddon {
  id: string;
  provider: Provider;
  externalId: string | null;
  name: string;
  author: string;
  summary: string;
  installedVersion: string;
  installedFileId: string | null;
  latestVersion: string | null;
  latestFileId: string | null;
  status: AddonStatus;
  folders: string[];
  websiteUrl: string | null;
  manualDownloadUrl: string | null;
  thumbnailUrl: string | null;
  gameVersion: string | null;
  pinned: boolean;
  hasRollback: boolean;
  isFirstVersion: boolean;
  notice: string | null;
  fault: string | null;
}

export interface ItemCandleHistory {
  itemId: number;
  source: string;
  candles: OhlcCandle[];
}

export interface LevelingPackList {
  activePackId: string;
  packs: LevelingPackSummary[];
}

export interface LevelingPackSummary {
  id: string;
  name: string;
  tagline: string;
  description: string;
  flavor: string;
  faction: string;
  version: string;
  tags: string[];
  author: string;
  stepCount: number;
  chapterCount: number;
  isBuiltin: boolean;
  isActive: boolean;
  serverId?: string | null;
  updatedAt: number;
  publishedAt?: number | null;
}

export interface LevelingPackToPublish {
  localPackId: string;
  name: string;
  tagline: string;
  description: string;
  flavor: string;
  faction: string;
  version: string;
  tags: string[];
}

export interface LocalLogFile {
  path: string;
  fileName: string;
  sizeBytes: number;
  modifiedUnix: number;
  firstLine: string;
}

export interface LocalWtfBackup {
  id: string;
  label: string;
  flavorDir: string;
  createdAt: number;
  sizeBytes: number;
  path: string;
  sha256: string;
  machineName: string;
  machineOs: string;
  machineArch: string;
  machineId: string;
  cloudId?: string | null;
  clients: string[];
}

export interface LogBegin {
  place: number;
  startedAt: number;
}

export interface LogPart {
  begin: number;
  end: number;
}

export interface LogReport {
  code: string;
  title: string;
  zoneName: string;
  flavor: string;
  game?: Game | null;
  realm: string;
  authorName: string;
  authorUserId: number | null;
  startedAt: number;
  durationMs: number;
  bossKills: number;
  wipes: number;
  hasRawLog: boolean;
  rawGzBytes: number;
  createdAt: number;
  participants: Participant[];
  fights: FightSummary[];
}

export interface LogUpload {
  title?: string | null;
  visibility?: string | null;
  guildId?: number | null;
  archiveAfterUpload?: boolean | null;
  reportCode?: string | null;
  autoMerge?: boolean | null;
  part?: LogPart | null;
}

export interface MachineInfo {
  machineName: string;
  machineOs: string;
  machineArch: string;
  machineId: string;
}

export interface MarkTimes {
  others: number;
  steps: Record<string, number>;
}

export interface MarketAutoUpload {
  clientId: string;
  uploaded: boolean;
  uploadedRealms: string[];
  totalAccepted: number;
  fileSha256: string | null;
  lastUploadedAt: number | null;
}

export interface MarketListItem {
  itemId: number;
  name: string;
  category: string | null;
}

export interface MarketPrice {
  copper: number;
  seenAt: number | null;
  isOld: boolean;
}

export interface MarketPricePoint {
  day: number;
  copper: number;
}

export interface MarketSearch {
  query: string;
  signalFilter?: string | null;
  sortBy?: string | null;
  limit?: number | null;
  itemId?: number | null;
}

export interface MarketSearchResult {
  totalScannedItems: number;
  totalMatched: number;
  activeRealm: string;
  items: MarketTrendItem[];
  unnamed: number;
}

export interface MarketSnapshot {
  hasData: boolean;
  hasLocalScan: boolean;
  source: string;
  realms: string[];
  activeRealm: string;
  activeRuleset: string;
  missingRealm?: string | null;
  lastScannedAt: number | null;
  lastAutoUploadedAt: number | null;
  localScanSha256?: string | null;
  totalScannedItems: number;
  items: MarketTrendItem[];
  cooldownProfits: CooldownProfit[];
}

export interface MarketSyncResult {
  ok: boolean;
  accepted: number;
  day: string;
}

export interface MarketTrendItem {
  itemId: number;
  name: string;
  category: string;
  currentCopper: number;
  avg7dCopper: number;
  avg30dCopper: number;
  min30dCopper: number;
  max30dCopper: number;
  pctVsAvg: number;
  signal: string;
  availableQty: number | null;
  history: MarketPricePoint[];
  seenAt: number | null;
  isOld: boolean;
  isMixed: boolean;
}

export interface MechanicEvent {
  offsetMs: number;
  kind: string;
  actorName: string;
  actorClass: string;
  targetName: string;
  extraSpellName: string;
}

export interface OhlcCandle {
  day: string;
  open: number;
  high: number;
  low: number;
  close: number;
  qty: number | null;
  samples: number;
}

export interface OldPrice {
  name: string;
  seenAt: number | null;
}

export interface OtaUiUpdate {
  version: string;
  notes: string;
  backendApiVersion: number;
}

export interface PackFlavor {
  word: string;
  label: string;
  game: Game | null;
}

export interface PackMarks {
  progress: Record<string, string>;
  stepNotes: Record<string, string>;
  keptOpen: string[];
  markTimes: MarkTimes;
  updatedAt: number;
}

export interface Participant {
  name: string;
  className: string;
  specName: string;
  role: string;
  totalDamage: number;
  totalHealing: number;
  deaths: number;
}

export interface PlayerSummary {
  guid: string;
  name: string;
  realm: string;
  className: string;
  specName: string;
  role: string;
  damageDone: number;
  dps: number;
  damagePct: number;
  healingDone: number;
  rawHealing: number;
  overhealPct: number;
  hps: number;
  damageTaken: number;
  deaths: number;
  casts: number;
  cpm: number;
  activeTimeMs: number;
  activePct: number;
  interrupts: number;
  dispels: number;
  parsePct: number | null;
  consumables: string[];
  consumableSpells: number[];
  hasWeaponOil?: boolean | null;
  worldBuffs: string[];
  damageAbilities: AbilityRow[];
  healingAbilities: AbilityRow[];
  damageTakenAbilities: AbilityRow[];
  buffs: BuffRow[];
}

export type Provider = "curse_forge" | "wow_interface" | "tuk_ui" | "git_hub" | "local";

export type ReleaseChannel = "release" | "beta" | "alpha";

export interface RemovedAddons {
  addons: InstalledAddon[];
  problem: string;
}

export interface ReplayActorSample {
  actorName: string;
  className: string;
  role: string;
  isBoss: boolean;
  x: number;
  y: number;
  hpPct: number;
  enemy?: number | null;
}

export interface ReplayBounds {
  uiMapId: number;
  minX: number;
  maxX: number;
  minY: number;
  maxY: number;
  zoneName: string;
}

export interface ReplayFrame {
  offsetMs: number;
  samples: ReplayActorSample[];
}

export interface SavedVariablesFile {
  addonName: string;
  fileName: string;
  path: string;
  scope: string;
  sizeBytes: number;
  isBloated: boolean;
}

export interface TallowickAuthSession {
  token: string;
  user: TallowickAuthUser;
  loggedInAt: number;
  server?: string;
}

export interface TallowickAuthUser {
  id: number;
  bnetSub: string;
  battletag: string;
  createdAt: number;
}

export interface TradeskillCharacter {
  key: string;
  name: string;
  realm: string;
  classFile: string;
  level: number;
  account: string;
  lastSeen: number;
  cooldowns: TradeskillCooldown[];
  guid?: string;
}

export interface TradeskillCooldown {
  id: string;
  name: string;
  profession: string;
  readyAt: number;
  duration: number;
  recordedAt: number;
  group?: string;
  craft?: string;
}

export interface TradeskillCooldowns {
  companionInstalled: boolean;
  hasData: boolean;
  characters: TradeskillCharacter[];
}

export interface UpdaterProgress {
  stage: UpdaterStage;
  totalBytes: number | null;
  chunkBytes: number;
}

export type UpdaterStage = "started" | "progress" | "finished";

export interface WantedAddon {
  provider: Provider;
  externalId: string;
  fileId?: string | null;
  progressKey?: string | null;
  isChoice?: boolean | null;
  isUnasked?: boolean | null;
  foldersBefore?: string[] | null;
}

export interface WantedAddons {
  query: string;
  provider: string;
  sortField: number;
  categoryIds?: number[] | null;
  page?: number | null;
  progressKey?: string | null;
}

export interface WantedCharacter {
  characterId?: number | null;
  name?: string | null;
  realm?: string | null;
  region?: string | null;
  zoneId?: number | null;
}

export interface WclAbilityBreakdown {
  abilityId: number;
  name: string;
  total: number;
  sharePct: number;
  casts: number;
  cpm: number;
  hits: number;
  ticks: number;
  ticksPerCast: number | null;
  critPct: number;
  misses: number;
  topBenchmarkSharePct: number | null;
  topBenchmarkCpm: number | null;
  targetsSummary: string;
}

export interface WclAuraUptime {
  abilityId: number;
  name: string;
  uptimePct: number;
  uses: number;
}

export interface WclAuthStatus {
  configured: boolean;
  source: string;
  clientIdPreview: string | null;
  verified: boolean;
  limitPerHour: number | null;
  pointsSpentThisHour: number | null;
  pointsResetInSec: number | null;
  rankingLimitPerHour: number | null;
  rankingPointsSpentThisHour: number | null;
  error: string | null;
  rejected?: boolean | null;
}

export interface WclBossRanking {
  encounterId: number;
  encounterName: string;
  rankPercent: number | null;
  medianPercent: number | null;
  bestDps: number;
  totalKills: number;
  fastestKillMs: number | null;
  spec: string | null;
  target90Dps: number | null;
  target95Dps: number | null;
  target99Dps: number | null;
  nextTierLabel: string | null;
  dpsToNextTier: number | null;
}

export interface WclCharacterProfile {
  id: number;
  name: string;
  className: string;
  level: number;
  serverName: string;
  serverSlug: string;
  region: string;
  webUrl: string;
  claimUrl: string;
  zoneId: number;
  zoneName: string;
  difficulty: string | null;
  availableZones: WclZone[];
  bestAvg: number | null;
  medianAvg: number | null;
  allStarsRank: number | null;
  allStarsPercent: number | null;
  heals: boolean;
  rankingsHidden: boolean;
  refusal: string | null;
  gaps: string | null;
  bosses: WclBossRanking[];
  recentReports: WclReportRef[];
}

export interface WclFightAnalysis {
  fightId: number;
  encounterId: number;
  bossName: string;
  kill: boolean;
  heals: boolean;
  bossPct: number | null;
  durationSec: number;
  dps: number;
  totalDamage: number;
  raidRank: number;
  raidDpsCount: number;
  parsePercent: number | null;
  spec: string | null;
  activePct: number;
  cpm: number;
  missCount: number;
  friendlyCastCount: number;
  died: boolean;
  deathTimeSec: number | null;
  deathAbility: string | null;
  estimatedDeathDpsLoss: number | null;
  offTargetDamagePct: number;
  topBenchmarkOffTargetPct: number | null;
  top1Dps: number | null;
  top1Player: string | null;
  target90Dps: number | null;
  target95Dps: number | null;
  target99Dps: number | null;
  dpsTo90: number | null;
  missingConsumables: string[];
  marketItems: Record<string, string>;
  pullNotes: string[];
  abilities: WclAbilityBreakdown[];
  buffs: WclAuraUptime[];
  fightWebUrl: string;
}

export interface WclFinding {
  severity: string;
  category: string;
  title: string;
  estimatedDpsGain: string | null;
  detail: string;
  action: string;
  marketSearchTerms: string[];
}

export interface WclLinkedCharacter {
  id: number;
  name: string;
  serverName: string;
  serverSlug: string;
  region: string;
  className: string;
  flavor: Flavor;
}

export interface WclReportAnalysis {
  code: string;
  title: string;
  zoneName: string;
  startTime: number;
  webUrl: string;
  players: WclReportPlayer[];
  selectedPlayer: WclReportPlayer;
  killsCount: number;
  wipesCount: number;
  avgKillParse: number | null;
  bestKillParse: number | null;
  totalMisses: number;
  totalDeaths: number;
  missingEnchants: string[];
  compared: boolean;
  findings: WclFinding[];
  pulls: WclFightAnalysis[];
  linkedFightId: number | null;
  gaps: string | null;
}

export interface WclReportPlayer {
  id: number;
  wclCharacterId: number | null;
  name: string;
  className: string;
  spec: string | null;
  server: string | null;
}

export interface WclReportRef {
  code: string;
  title: string;
  startTime: number;
  endTime: number;
  zoneId: number;
  zoneName: string;
  webUrl: string;
}

export interface WclSavedReport {
  code: string;
  title: string;
  zoneName: string;
  startTime: number;
  webUrl: string;
  playerName: string | null;
}

export interface WclZone {
  id: number;
  name: string;
  encounterCount: number;
}

export interface WowClient {
  id: string;
  name: string;
  flavor: Flavor;
  flavorDir: string;
  path: string;
  addonsPath: string;
  manual: boolean;
}

export interface WtfCharacter {
  name: string;
  realm: string;
  classFile: string;
  level: number;
  account: string;
  wclCharacterId: number | null;
}

/** Why something failed, see `kindOf`. */
export type FailureKind = "other" | "offline" | "missing" | "refused" | "called_off" | "no_copy" | "game_gone";

/** What data/game/games.tsv tells of each game. */
export const games: Readonly<Record<Game, GameFacts>> = {
  retail: {"name":"Retail","letter":"R","expansion":12,"logProject":1,"lastLevel":90,"questLog":35,"logsExpansion":0},
  mists: {"name":"Mists of Pandaria","letter":"M","expansion":5,"logProject":19,"lastLevel":90,"questLog":25,"logsExpansion":1004},
  burning_crusade: {"name":"Burning Crusade","letter":"B","expansion":2,"logProject":5,"lastLevel":70,"questLog":25,"logsExpansion":1001},
  era: {"name":"Classic Era","letter":"E","expansion":1,"logProject":2,"lastLevel":60,"questLog":20,"logsExpansion":2000},
  forever: {"name":"WoW Forever","letter":"F","expansion":1,"logProject":18,"lastLevel":60,"questLog":40,"logsExpansion":3001},
};

/** What the interface needs to know of each client. Its game is the one that it has now. */
export const flavorTraits = {
  retail: { game: "retail", label: "Retail", warcraftLogsSite: "www" },
  classic: { game: "mists", label: "Classic: Mists of Pandaria", warcraftLogsSite: "classic" },
  classic_era: { game: "era", label: "Classic Era", warcraftLogsSite: "vanilla" },
  classic_anniversary: { game: "burning_crusade", label: "Classic: Burning Crusade", warcraftLogsSite: "fresh" },
  forever: { game: "forever", label: "WoW Forever", warcraftLogsSite: "forever" },
  retail_ptr: { game: "retail", label: "Retail PTR", warcraftLogsSite: "www" },
  retail_beta: { game: "retail", label: "Retail Beta", warcraftLogsSite: "www" },
  classic_ptr: { game: "mists", label: "Classic PTR", warcraftLogsSite: "classic" },
  unknown: { game: null, label: "World of Warcraft", warcraftLogsSite: "www" },
} as const satisfies Record<Flavor, { game: Game | null; label: string; warcraftLogsSite: string }>;

/** The games that a leveling pack can be for. The first word for a game is the usual one. */
export const packFlavors: readonly PackFlavor[] = [
  {"word":"forever","label":"WoW Forever","game":"forever"},
  {"word":"classic_era","label":"Classic Era","game":"era"},
  {"word":"anniversary","label":"Anniversary","game":"burning_crusade"},
  {"word":"tbc","label":"Burning Crusade","game":"burning_crusade"},
  {"word":"wrath","label":"Wrath Classic","game":null},
  {"word":"cata","label":"Cataclysm Classic","game":null},
  {"word":"mists","label":"Mists Classic","game":"mists"},
  {"word":"retail","label":"Retail","game":"retail"},
];

/** The kinds of consumables that raiders use for every fight. */
export const usualKinds: readonly string[] = ["elixir", "flask", "food", "potion", "rune", "scroll", "weapon"];

/** The folders of the companion, the add-on that runs in the game. The others need the first one. */
export const companionFolders = [
  "TallowickCompanion",
  "TallowickCompanion_Cooldowns",
  "TallowickCompanion_Guide",
  "TallowickCompanion_Codex",
  "TallowickCompanion_Armory",
  "TallowickCompanion_LootCouncil",
] as const;

/** Every event of the core, with what it carries. */
export interface CoreEvents {
  "addon-progress": AddonProgress;
  "addon-search-progress": AddonSearchProgress;
  "wtf-backups-sent": null;
  "tray-check-updates": null;
  "codex-auto-uploaded": CodexSyncStatus;
  "file-kept": string;
  "deep-link-install": DeepLinkInstall;
  "deep-link://new-url": string[];
  "loot-council-auto-uploaded": number;
  "market-auto-uploaded": MarketAutoUpload;
  "not-done": string;
  "tallowick-auth-updated": AccountAuthStatus;
  "background-update-tick": boolean;
  "updater-progress": UpdaterProgress;
}

/** Every command of the core. */
export const commands = {
  activateLevelingPack: (client: WowClient | null, packId: string) =>
    invoke<LevelingPackList>("activate_leveling_pack", { client, packId }),
  addCustomWowPath: (path: string) =>
    invoke<WowClient[]>("add_custom_wow_path", { path }),
  addGuideCharacter: (client: WowClient | null, name: string) =>
    invoke<GuideStatePayload>("add_guide_character", { client, name }),
  analyzeWclReport: (client: WowClient, reportInput: string, playerName: string | null = null) =>
    invoke<WclReportAnalysis>("analyze_wcl_report", { client, reportInput, playerName }),
  announce: (text: string) =>
    invoke<null>("announce", { text }),
  archiveLocalCombatLog: (client: WowClient, logPath: string, rotateOriginal: boolean | null = null) =>
    invoke<ArchivedLogFile>("archive_local_combat_log", { client, logPath, rotateOriginal }),
  cancelBnetOauthLogin: () =>
    invoke<null>("cancel_bnet_oauth_login"),
  catchUpGuideByLevel: (client: WowClient | null, characterId: string, overrideLevel: number | null = null) =>
    invoke<GuideStatePayload>("catch_up_guide_by_level", { client, characterId, overrideLevel }),
  changeConfig: (changes: Record<string, unknown>) =>
    invoke<AppConfig>("change_config", { changes }),
  checkCurseforgeKey: () =>
    invoke<CurseForgeKeyState>("check_curseforge_key"),
  checkGithubAppUpdate: () =>
    invoke<GithubAppUpdate | null>("check_github_app_update"),
  checkMarketAutoSync: (client: WowClient, realm: string | null = null) =>
    invoke<MarketAutoUpload>("check_market_auto_sync", { client, realm }),
  checkOtaUiUpdate: () =>
    invoke<OtaUiUpdate | null>("check_ota_ui_update"),
  cleanAddonFolders: (client: WowClient, folders: string[], onlyEmpty: boolean | null = null) =>
    invoke<string[]>("clean_addon_folders", { client, folders, onlyEmpty }),
  clearOtaUi: () =>
    invoke<null>("clear_ota_ui"),
  codexDeleteComment: (commentId: number) =>
    invoke<unknown>("codex_delete_comment", { commentId }),
  codexFetchJson: (relPathAndQuery: string) =>
    invoke<unknown>("codex_fetch_json", { relPathAndQuery }),
  codexPostComment: (flavor: string, kind: string, id: number, body: string) =>
    invoke<unknown>("codex_post_comment", { flavor, kind, id, body }),
  createWtfBackup: (client: WowClient, label: string | null = null, automatic: boolean | null = null) =>
    invoke<LocalWtfBackup>("create_wtf_backup", { client, label, automatic }),
  deleteAddonPack: (packId: string) =>
    invoke<null>("delete_addon_pack", { packId }),
  deleteCloudWtfBackup: (cloudBackupId: string) =>
    invoke<null>("delete_cloud_wtf_backup", { cloudBackupId }),
  deleteCommunityPack: (serverPackId: string) =>
    invoke<null>("delete_community_pack", { serverPackId }),
  deleteGuideCharacter: (client: WowClient | null, characterId: string) =>
    invoke<GuideStatePayload>("delete_guide_character", { client, characterId }),
  deleteLocalCombatLogFile: (client: WowClient, filePath: string) =>
    invoke<boolean>("delete_local_combat_log_file", { client, filePath }),
  deleteLocalLevelingPack: (client: WowClient | null, packId: string) =>
    invoke<LevelingPackList>("delete_local_leveling_pack", { client, packId }),
  deleteWtfBackup: (backupId: string) =>
    invoke<null>("delete_wtf_backup", { backupId }),
  discoverWowClients: () =>
    invoke<WowClient[]>("discover_wow_clients"),
  discoverWtfCharacters: (client: WowClient) =>
    invoke<WtfCharacter[]>("discover_wtf_characters", { client }),
  enableClientAdvancedLogging: (client: WowClient) =>
    invoke<boolean>("enable_client_advanced_logging", { client }),
  encodeAddonPack: (pack: ExportedAddonPack) =>
    invoke<string>("encode_addon_pack", { pack }),
  encodeLevelingPackShareCode: (packId: string | null = null) =>
    invoke<string>("encode_leveling_pack_share_code", { packId }),
  exportAddonList: (client: WowClient) =>
    invoke<string>("export_addon_list", { client }),
  exportGuideBackup: () =>
    invoke<string>("export_guide_backup"),
  exportLevelingPackJson: (packId: string | null = null) =>
    invoke<string>("export_leveling_pack_json", { packId }),
  fetchCommunityPack: (packId: string, preview: boolean) =>
    invoke<CommunityPackDetailPayload>("fetch_community_pack", { packId, preview }),
  fetchWclCharacterProfile: (client: WowClient, rest: WantedCharacter) =>
    invoke<WclCharacterProfile>("fetch_wcl_character_profile", { client, ...rest }),
  findLogBegin: (logPath: string, from: number, startUnix: number, pauseSeconds: number) =>
    invoke<LogBegin>("find_log_begin", { logPath, from, startUnix, pauseSeconds }),
  findLogEvenings: (logPath: string, known: LogPart, pauseSeconds: number, isOver: boolean) =>
    invoke<LogPart[]>("find_log_evenings", { logPath, known, pauseSeconds, isOver }),
  getActiveOtaUi: () =>
    invoke<ActiveOtaUi | null>("get_active_ota_ui"),
  getAddonChangelog: (client: WowClient, provider: Provider, externalId: string, fileId: string | null = null) =>
    invoke<string>("get_addon_changelog", { client, provider, externalId, fileId }),
  getAddonDetails: (client: WowClient, provider: Provider, externalId: string) =>
    invoke<AddonDetails>("get_addon_details", { client, provider, externalId }),
  getApiKeyStatus: () =>
    invoke<ApiKeyStatus>("get_api_key_status"),
  getAppVersion: () =>
    invoke<string>("get_app_version"),
  getAuthenticatedWebUrl: (relPath: string | null = null) =>
    invoke<string>("get_authenticated_web_url", { relPath }),
  getCharacterGuide: (client: WowClient | null = null, characterId: string | null = null) =>
    invoke<CharacterGuide>("get_character_guide", { client, characterId }),
  getConfig: () =>
    invoke<AppConfig>("get_config"),
  getGuideNews: (client: WowClient | null, number: number) =>
    invoke<GuideStatePayload | null>("get_guide_news", { client, number }),
  getGuideState: (client: WowClient | null = null, catchUpCharacterId: string | null = null) =>
    invoke<GuideStatePayload>("get_guide_state", { client, catchUpCharacterId }),
  getInstalledPatch: (client: WowClient) =>
    invoke<string>("get_installed_patch", { client }),
  getItemCandles: (client: WowClient, realm: string | null, itemId: number, days: number | null = null, atOnce: boolean | null = null) =>
    invoke<ItemCandleHistory>("get_item_candles", { client, realm, itemId, days, atOnce }),
  getLevelingGuideDataset: (client: WowClient | null = null) =>
    invoke<GuideDataset>("get_leveling_guide_dataset", { client }),
  getMachineInfo: () =>
    invoke<MachineInfo>("get_machine_info"),
  getMarketCatalog: (flavor: Flavor | null = null) =>
    invoke<MarketListItem[]>("get_market_catalog", { flavor }),
  getTallowickAuthStatus: (verify: boolean) =>
    invoke<AccountAuthStatus>("get_tallowick_auth_status", { verify }),
  getWclAuthStatus: (flavor: Flavor, verify: boolean) =>
    invoke<WclAuthStatus>("get_wcl_auth_status", { flavor, verify }),
  handleAuthDeeplinkUrl: (url: string) =>
    invoke<AccountAuthStatus | null>("handle_auth_deeplink_url", { url }),
  importGuideBackup: (client: WowClient | null, rawJson: string) =>
    invoke<GuideStatePayload>("import_guide_backup", { client, rawJson }),
  importLevelingPackInput: (client: WowClient | null, rawInput: string, activate: boolean) =>
    invoke<LevelingPackSummary>("import_leveling_pack_input", { client, rawInput, activate }),
  inspectLocalCombatLogs: (client: WowClient) =>
    invoke<CombatLogsOverview>("inspect_local_combat_logs", { client }),
  installAddon: (client: WowClient, rest: WantedAddon) =>
    invoke<InstalledAddon>("install_addon", { client, ...rest }),
  installCompanionAddon: (client: WowClient) =>
    invoke<null>("install_companion_addon", { client }),
  installLocalZip: (client: WowClient, zipPath: string) =>
    invoke<string[]>("install_local_zip", { client, zipPath }),
  installOtaUiUpdate: () =>
    invoke<string>("install_ota_ui_update"),
  isWowRunning: () =>
    invoke<boolean>("is_wow_running"),
  launchUninstaller: () =>
    invoke<string>("launch_uninstaller"),
  launchWowClient: (client: WowClient) =>
    invoke<string>("launch_wow_client", { client }),
  learnMarketItemNames: (client: WowClient, names: Record<string, string>) =>
    invoke<boolean>("learn_market_item_names", { client, names }),
  listCloudWtfBackups: (flavor: string | null = null) =>
    invoke<CloudWtfBackupListResponse>("list_cloud_wtf_backups", { flavor }),
  listLevelingPacks: (client: WowClient | null = null) =>
    invoke<LevelingPackList>("list_leveling_packs", { client }),
  listWtfBackups: (client: WowClient) =>
    invoke<LocalWtfBackup[]>("list_wtf_backups", { client }),
  logoutTallowickAccount: () =>
    invoke<AccountAuthStatus>("logout_tallowick_account"),
  logsDeleteReport: (code: string) =>
    invoke<unknown>("logs_delete_report", { code }),
  logsFetchJson: (relPathAndQuery: string) =>
    invoke<unknown>("logs_fetch_json", { relPathAndQuery }),
  pageHasDrawn: () =>
    invoke<null>("page_has_drawn"),
  parseAddonPack: (payload: string) =>
    invoke<ExportedAddonPack>("parse_addon_pack", { payload }),
  parseDeeplinkUrl: (url: string) =>
    invoke<DeepLinkInstall | null>("parse_deeplink_url", { url }),
  pollBnetOauthLogin: (pollToken: string) =>
    invoke<BnetLoginPoll>("poll_bnet_oauth_login", { pollToken }),
  previewLocalCombatLog: (client: WowClient, logPath: string, title: string | null = null, overviewOnly: boolean | null = null) =>
    invoke<CombatLogPreview>("preview_local_combat_log", { client, logPath, title, overviewOnly }),
  publishAddonPackToServer: (rest: AddonPackToPublish) =>
    invoke<CommunityPackSummary>("publish_addon_pack_to_server", { ...rest }),
  publishLevelingPackToServer: (rest: LevelingPackToPublish) =>
    invoke<CommunityPackSummary>("publish_leveling_pack_to_server", { ...rest }),
  pullCommunityAddonPack: (serverPackId: string) =>
    invoke<CustomAddonPack>("pull_community_addon_pack", { serverPackId }),
  pullCommunityLevelingPack: (client: WowClient | null, serverPackId: string, activate: boolean) =>
    invoke<LevelingPackSummary>("pull_community_leveling_pack", { client, serverPackId, activate }),
  queryLocalCombatLogEvents: (logPath: string, rest: EventQuery) =>
    invoke<EventPage>("query_local_combat_log_events", { logPath, ...rest }),
  readLocalFight: (logPath: string, fightId: number) =>
    invoke<FightDetail>("read_local_fight", { logPath, fightId }),
  readMarketPrices: (client: WowClient, realm: string | null, itemIds: number[]) =>
    invoke<Record<string, MarketPrice>>("read_market_prices", { client, realm, itemIds }),
  readMarketRegion: (client: WowClient) =>
    invoke<string>("read_market_region", { client }),
  readMarketSnapshot: (client: WowClient, realm: string | null = null, extraItems: MarketListItem[] | null = null, atOnce: boolean | null = null) =>
    invoke<MarketSnapshot>("read_market_snapshot", { client, realm, extraItems, atOnce }),
  readTradeskillCooldowns: (client: WowClient) =>
    invoke<TradeskillCooldowns>("read_tradeskill_cooldowns", { client }),
  redoGuideProgress: (client: WowClient | null, characterId: string) =>
    invoke<GuideStatePayload>("redo_guide_progress", { client, characterId }),
  refreshLevelingGuide: (client: WowClient | null = null) =>
    invoke<GuideDataset>("refresh_leveling_guide", { client }),
  removeCustomWowPath: (path: string) =>
    invoke<WowClient[]>("remove_custom_wow_path", { path }),
  removeOtherAddons: (client: WowClient, kept: ExportedAddonEntry[]) =>
    invoke<RemovedAddons>("remove_other_addons", { client, kept }),
  renameGuideCharacter: (client: WowClient | null, characterId: string, name: string) =>
    invoke<GuideStatePayload>("rename_guide_character", { client, characterId, name }),
  resetSavedVariable: (client: WowClient, filePath: string, backupFirst: boolean) =>
    invoke<null>("reset_saved_variable", { client, filePath, backupFirst }),
  resolveMarketItem: (input: string, client: WowClient | null = null) =>
    invoke<MarketListItem>("resolve_market_item", { input, client }),
  resolveMarketItemNames: (itemIds: number[], flavor: Flavor | null = null) =>
    invoke<Record<string, string>>("resolve_market_item_names", { itemIds, flavor }),
  restoreCloudWtfBackup: (client: WowClient, cloudBackup: CloudWtfBackupSummary, restoreNow: boolean | null = null, withoutCopy: boolean | null = null) =>
    invoke<LocalWtfBackup>("restore_cloud_wtf_backup", { client, cloudBackup, restoreNow, withoutCopy }),
  restoreWtfBackup: (client: WowClient, backupId: string, withoutCopy: boolean | null = null) =>
    invoke<null>("restore_wtf_backup", { client, backupId, withoutCopy }),
  revealInFileManager: (path: string) =>
    invoke<null>("reveal_in_file_manager", { path }),
  rollbackAddon: (client: WowClient, provider: Provider, externalId: string) =>
    invoke<string[]>("rollback_addon", { client, provider, externalId }),
  saveAddonPack: (pack: CustomAddonPack) =>
    invoke<null>("save_addon_pack", { pack }),
  saveConfig: (config: AppConfig) =>
    invoke<null>("save_config", { config }),
  saveWclCredentials: (clientId: string | null, clientSecret: string | null, flavor: Flavor) =>
    invoke<WclAuthStatus>("save_wcl_credentials", { clientId, clientSecret, flavor }),
  scanAddonHealth: (client: WowClient) =>
    invoke<AddonHealthIssue[]>("scan_addon_health", { client }),
  scanInstalledAddons: (client: WowClient, checkRemote: boolean) =>
    invoke<InstalledAddon[]>("scan_installed_addons", { client, checkRemote }),
  scanSavedVariables: (client: WowClient) =>
    invoke<SavedVariablesFile[]>("scan_saved_variables", { client }),
  searchAddons: (client: WowClient, rest: WantedAddons) =>
    invoke<AddonSearchResult[]>("search_addons", { client, ...rest }),
  searchAllMarketItems: (client: WowClient, realm: string | null, atOnce: boolean | null, rest: MarketSearch) =>
    invoke<MarketSearchResult>("search_all_market_items", { client, realm, atOnce, ...rest }),
  searchCommunityPacks: (rest: CommunityPackSearch) =>
    invoke<CommunityPackListPayload>("search_community_packs", { ...rest }),
  selectGuideCharacter: (client: WowClient | null, characterId: string) =>
    invoke<GuideStatePayload>("select_guide_character", { client, characterId }),
  serverApiRequest: (method: string, relPathAndQuery: string, body: unknown | null = null) =>
    invoke<unknown>("server_api_request", { method, relPathAndQuery, body }),
  setGuideActiveStep: (client: WowClient | null, characterId: string, stepId: string) =>
    invoke<GuideStatePayload>("set_guide_active_step", { client, characterId, stepId }),
  setGuideStepNote: (client: WowClient | null, characterId: string, stepId: string, note: string) =>
    invoke<GuideStatePayload>("set_guide_step_note", { client, characterId, stepId, note }),
  setGuideStepStatus: (client: WowClient | null, characterId: string, stepId: string, status: string | null = null) =>
    invoke<GuideStatePayload>("set_guide_step_status", { client, characterId, stepId, status }),
  silentDisks: (known: string[]) =>
    invoke<string[]>("silent_disks", { known }),
  spareUploadLine: (isSpared: boolean) =>
    invoke<null>("spare_upload_line", { isSpared }),
  startBnetOauthLogin: () =>
    invoke<BnetLoginStart>("start_bnet_oauth_login"),
  syncCodexFromClient: (client: WowClient) =>
    invoke<CodexSyncStatus>("sync_codex_from_client", { client }),
  syncMarketToServer: (client: WowClient, realm: string | null = null) =>
    invoke<MarketSyncResult>("sync_market_to_server", { client, realm }),
  togglePinAddon: (client: WowClient, provider: Provider, externalId: string, pinned: boolean) =>
    invoke<boolean>("toggle_pin_addon", { client, provider, externalId, pinned }),
  undoGuideProgress: (client: WowClient | null, characterId: string) =>
    invoke<GuideStatePayload>("undo_guide_progress", { client, characterId }),
  undoUninstall: (client: WowClient, provider: Provider, externalId: string | null, folders: string[]) =>
    invoke<string[]>("undo_uninstall", { client, provider, externalId, folders }),
  uninstallAddon: (client: WowClient, provider: Provider, externalId: string | null, folders: string[], withoutCopy: boolean | null = null) =>
    invoke<boolean>("uninstall_addon", { client, provider, externalId, folders, withoutCopy }),
  updateGuideRouteSettings: (client: WowClient | null, characterId: string, settings: GuideRouteSettings) =>
    invoke<GuideStatePayload>("update_guide_route_settings", { client, characterId, settings }),
  uploadLocalCombatLog: (client: WowClient, logPath: string, rest: LogUpload) =>
    invoke<unknown>("upload_local_combat_log", { client, logPath, ...rest }),
  uploadWtfBackupToCloud: (client: WowClient, backupId: string) =>
    invoke<CloudWtfBackupSummary>("upload_wtf_backup_to_cloud", { client, backupId }),
};
