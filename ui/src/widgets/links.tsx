import type { ComponentChildren } from "preact";
import { siteAddress } from "../bridge/web";
import { openInBrowser } from "../state/machine";

export interface LinkProps {
  class?: string;
  title?: string;
  children: ComponentChildren;
}

/**
 * A link with an address of the web site. A plain click does what the page offers; any other click, and a page that
 * offers nothing, opens the site in the system's browser: the window itself never leaves.
 */
export function OutwardLink({ address, open, ...props }: LinkProps & { address: string; open?: () => void }) {
  const follow = (event: MouseEvent) => {
    if (event.button > 1) return;
    event.preventDefault();
    const isPlain = event.button === 0 && !(event.ctrlKey || event.metaKey || event.shiftKey || event.altKey);
    if (isPlain && open) open();
    else openInBrowser(address);
  };
  return <a {...props} href={address} onClick={follow} onAuxClick={follow} />;
}

/** Leads to a page of the web site, which the program may show, too. */
export const SiteLink = ({ path, ...props }: LinkProps & { path: string; open?: () => void }) => (
  <OutwardLink address={siteAddress(path)} {...props} />
);
