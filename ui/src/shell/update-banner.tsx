import { appVersion, applyOffer, offer, percent, updating } from "../state/updates";
import { mustNotBeInterrupted } from "../state/work";

const actions = { ota_ui: "Apply Update", binary_ota: "Update & Relaunch", fallback: "Download Update" };

export function UpdateBanner() {
  if (!offer.value) return null;
  const { kind, version, obstacle, failed } = offer.value;
  const mustWait = mustNotBeInterrupted.value && kind !== "fallback";
  const updatingLabel = percent.value === null ? "Updating..." : `Updating (${percent.value}%)...`;
  return (
    <div class="stage-banner" role="status">
      <span>
        Tallowick <b>v{version}</b> {failed ? "did not start the last time" : "is ready"}
        {appVersion.value && ` (currently v${appVersion.value})`}
        {obstacle && <>, but cannot be installed. {obstacle}</>}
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
