import { appVersion, applyOffer, offer, percent, updating } from "../state/updates";
import { mustNotBeInterrupted } from "../state/work";

const actions = { ota_ui: "Apply Update", binary_ota: "Update & Relaunch", fallback: "Download Update" };

export function UpdateBanner() {
  if (!offer.value) return null;
  const { kind, version, obstacle, failed } = offer.value;
  const mustWait = mustNotBeInterrupted.value && kind !== "fallback";
  const updatingLabel = percent.value === null ? "Updating..." : `Updating (${percent.value}%)...`;
  const current = appVersion.value && ` (currently v${appVersion.value})`;
  const news = obstacle
    ? `is out, but the program cannot be updated. ${obstacle}`
    : (failed ? "did not start the last time" : "is ready") + current;
  return (
    <div class="stage-banner" role="status">
      <span>
        Tallowick <b>v{version}</b> {news}
      </span>
      {!obstacle && (
        <button
          class="primary"
          disabled={updating.value || mustWait}
          title={mustWait ? "Available as soon as the running installation is done" : undefined}
          onClick={applyOffer}
        >
          {updating.value ? updatingLabel : actions[kind]}
        </button>
      )}
    </div>
  );
}
