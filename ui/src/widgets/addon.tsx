import type { AddonProgress } from "../bridge/records";
import { hueOf, initials } from "../format";
import { progress } from "../state/addons/installing";
import { useFirstOf } from "./game/pictures";

export function Thumb({ url, name }: { url: string | null; name: string }) {
  const [address, next] = useFirstOf(url ? [url] : []);
  return address ? (
    <img class="thumb" src={address} alt="" loading="lazy" onError={next} />
  ) : (
    <span class="thumb thumb-placeholder named" style={{ "--hue": hueOf(name) }} aria-hidden="true">
      {initials(name)}
    </span>
  );
}

function progressLook({ stage, percent }: AddonProgress): { width: number; label: string } {
  if (stage === "extracting") return { width: 100, label: "Extracting..." };
  if (stage === "browser_download") return { width: 55, label: "Finish download in browser..." };
  return percent === null ? { width: 15, label: "Downloading..." } : { width: percent, label: `${percent}%` };
}

/** Reads the progress itself, so that only this bar is drawn again when it changes. */
export function InstallProgressBar({ id }: { id: string }) {
  const news = progress(id).value;
  if (!news) return null;
  const { width, label } = progressLook(news);
  return (
    <div
      class="progress-wrap"
      role="progressbar"
      aria-valuenow={width}
      aria-valuetext={label}
      aria-label="Installing"
    >
      <div class="progress-track">
        <div class="progress-fill" style={{ width: `${width}%` }} />
      </div>
      <span class="progress-label">{label}</span>
    </div>
  );
}
