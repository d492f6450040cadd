import { useMemo } from "preact/hooks";
import type { AddonFileEntry, AddonSearchResult, ReleaseChannel } from "../../bridge/records";
import { bareVersion, formatDownloads, providerLabel, relativeAge } from "../../format";
import { buildOf, installWord, isThere, latestFileOf, needsKey } from "../../state/addons/browse";
import * as drawer from "../../state/addons/details";
import { busy, install } from "../../state/addons/installing";
import { addonKey } from "../../state/addons/rows";
import { openInBrowser } from "../../state/machine";
import * as overlays from "../../state/overlays";
import { Thumb } from "../../widgets/addon";
import { Modal } from "../../widgets/modal";
import { isHttpUrl, renderDescriptionHtml } from "../../widgets/rich-text";
import { Tabs } from "../../widgets/tabs";
import { AddKeyButton } from "./key-notice";

/** Links open in the system's browser, because the window must not leave the interface. */
function openLink(event: MouseEvent): void {
  const link = (event.target as Element).closest("a");
  if (!link) return;
  event.preventDefault();
  const address = link.getAttribute("href") ?? "";
  if (isHttpUrl(address)) openInBrowser(address);
}

function RichText({ text, whenEmpty }: { text: string; whenEmpty: string }) {
  const page = drawer.opened.value?.result.websiteUrl;
  const html = useMemo(() => renderDescriptionHtml(text, page), [text, page]);
  if (!html) return <p class="detail-empty-tab">{whenEmpty}</p>;
  return (
    <div
      class="detail-desc"
      onClick={openLink}
      onAuxClick={openLink}
      dangerouslySetInnerHTML={{ __html: html }}
    />
  );
}

const Note = ({ text }: { text: string }) => <p class="detail-empty-tab">{text}</p>;

/** Shown if the details have no content: they are being loaded, could not be loaded, or are empty. */
function Nothing({ whileLoading, whenEmpty }: { whileLoading: string; whenEmpty: string }) {
  const { loading, problem } = drawer.details;
  return <Note text={loading.value ? whileLoading : problem.value || whenEmpty} />;
}

const listOf = <Item,>(fromDetails: Item[] | undefined, fromResult: Item[]): Item[] =>
  fromDetails?.length ? fromDetails : fromResult;

function Description({ result }: { result: AddonSearchResult }) {
  const details = drawer.details.value;
  return (
    <>
      <div class="detail-meta-tags">
        {listOf(details?.categories, result.categories).map((category) => (
          <span key={category} class="pill">
            {category}
          </span>
        ))}
        {listOf(details?.gameVersions, result.gameVersions)
          .slice(0, 6)
          .map((version) => (
            <span key={version} class="pill ok">
              {version}
            </span>
          ))}
      </div>
      {drawer.details.loading.value ? (
        <Note text="Loading full description & files..." />
      ) : (
        <RichText text={details?.description || result.summary} whenEmpty="No description provided." />
      )}
      {drawer.details.problem.value && <Note text={drawer.details.problem.value} />}
    </>
  );
}

const screenshotsOf = (result: AddonSearchResult) =>
  listOf(drawer.details.value?.screenshots, result.screenshots);

function Gallery({ result }: { result: AddonSearchResult }) {
  const screenshots = screenshotsOf(result);
  const { galleryIndex } = drawer;
  const shown = screenshots[galleryIndex.value] ?? screenshots[0];
  if (!shown) {
    return (
      <Nothing whileLoading="Loading screenshots..." whenEmpty="No screenshots provided for this addon." />
    );
  }
  return (
    <div class="detail-gallery">
      <img class="detail-hero" src={shown.url} alt={shown.title || "Screenshot"} />
      {shown.title && <div class="detail-caption">{shown.title}</div>}
      {screenshots.length > 1 && (
        <div class="detail-thumbs">
          {screenshots.map(({ thumbnailUrl, title }, index) => (
            <button
              key={thumbnailUrl}
              class={shown === screenshots[index] ? "active" : ""}
              aria-label={`Show screenshot ${index + 1}${title && `: ${title}`}`}
              onClick={() => (galleryIndex.value = index)}
            >
              <img src={thumbnailUrl} alt="" loading="lazy" />
            </button>
          ))}
        </div>
      )}
    </div>
  );
}

const releasePills: Record<ReleaseChannel, [look: string, label: string]> = {
  release: ["ok", "Release"],
  beta: ["gold", "Beta"],
  alpha: ["warn", "Alpha"],
};

function FileRow({ file, addon }: { file: AddonFileEntry; addon: drawer.OpenAddon }) {
  const isBusy = busy(drawer.keyOfFile(addon, file)).value;
  const isInstalled = drawer.installedFileId.value === file.fileId;
  const verb = isInstalled ? "Reinstall" : "Install";
  const [look, label] = releasePills[file.releaseType] ?? releasePills.alpha;
  return (
    <li class="detail-file-row">
      <div class="detail-file-info">
        <span class="detail-file-name">{file.displayName}</span>
        <span class={`pill ${look}`}>{label}</span>
        {file.gameVersion && <span class="pill">{file.gameVersion}</span>}
        {isInstalled && <span class="pill gold">Installed</span>}
      </div>
      <button
        disabled={isBusy || busy(addonKey(addon.result)).value}
        aria-label={`${verb} ${file.displayName}`}
        onClick={() => drawer.installFile(addon, file)}
      >
        {isBusy ? "Installing..." : verb}
      </button>
    </li>
  );
}

function Files({ addon }: { addon: drawer.OpenAddon }) {
  const files = drawer.details.value?.files ?? [];
  if (files.length === 0) {
    return (
      <Nothing
        whileLoading="Loading compatible files..."
        whenEmpty="No individual file versions listed for this source. Use the Install button below to install the latest release."
      />
    );
  }
  return (
    <ul class="detail-files">
      {files.map((file) => (
        <FileRow key={file.fileId} file={file} addon={addon} />
      ))}
    </ul>
  );
}

function Changelog() {
  if (drawer.changelog.loading.value) return <Note text="Loading release changelog..." />;
  return <RichText text={drawer.changelog.value} whenEmpty="No changelog provided for this release." />;
}

function Header({ result }: { result: AddonSearchResult }) {
  const details = drawer.details.value;
  const { installedVersion = "", folders = [] } = drawer.installedAs.value ?? {};
  const current = bareVersion(installedVersion, [result.name, ...folders]);
  const version = bareVersion(details?.latestVersion ?? result.latestVersion, [result.name, ...folders]);
  const age = relativeAge(details?.lastUpdated ?? result.lastUpdated);
  const downloads = formatDownloads(details?.downloadCount || result.downloadCount);
  const about = [
    result.author && `by ${result.author}`,
    current ? `Installed: ${current}` : isThere(result) && "Installed",
    version && `Latest: ${version}`,
    age && `Updated ${age}`,
  ];
  return (
    <header class="detail-header">
      <Thumb url={result.thumbnailUrl} name={result.name} />
      <div class="info">
        <div class="title-line">
          <h2 class="addon-name">{result.name}</h2>
          <span class="pill">{providerLabel(result.provider)}</span>
          {downloads && <span class="pill">{downloads} downloads</span>}
        </div>
        <div class="meta">{about.filter(Boolean).join(" • ")}</div>
      </div>
    </header>
  );
}

function DetailTabs({ result }: { result: AddonSearchResult }) {
  const counted = (length = 0) => length > 0 && <span class="tab-count">{length}</span>;
  const tabs = [
    { id: "description", label: "Description" },
    { id: "gallery", label: "Gallery", count: counted(screenshotsOf(result).length) },
    { id: "files", label: "Files", count: counted(drawer.details.value?.files.length) },
    { id: "changelog", label: "Changelog" },
  ] as const;
  return (
    <Tabs
      look="detail-tab"
      label="Details"
      tabs={tabs}
      active={drawer.tab.value}
      onChoose={drawer.chooseTab}
    />
  );
}

export function AddonDetailsDrawer() {
  const addon = drawer.opened.value;
  if (!addon) return null;
  const { client, result } = addon;
  const isBusy = busy(addonKey(result)).value;
  const tab = drawer.tab.value;
  return (
    <Modal overlay="addonDetails" class="addon-details" title={result.name}>
      <Header result={result} />
      <DetailTabs result={result} />
      <div class="detail-tab-body" role="tabpanel" aria-label={tab} tabIndex={0}>
        {tab === "description" && <Description result={result} />}
        {tab === "gallery" && <Gallery result={result} />}
        {tab === "files" && <Files addon={addon} />}
        {tab === "changelog" && <Changelog />}
      </div>
      <footer class="modal-footer">
        <button onClick={() => overlays.close("addonDetails")}>Close</button>
        {needsKey(result) ? (
          <AddKeyButton />
        ) : (
          <button
            class="primary"
            disabled={isBusy || buildOf(result) === "no"}
            onClick={() => install({ ...result, fileId: latestFileOf(result) }, client)}
          >
            {isBusy ? "Installing..." : installWord(result)}
          </button>
        )}
      </footer>
    </Modal>
  );
}
