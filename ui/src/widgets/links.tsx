import type { ComponentChildren } from "preact";
import { siteAddress } from "../bridge/web";
import { openInBrowser } from "../state/machine";

export interface LinkProps {
  class?: string;
  title?: string;
  children: ComponentChildren;
}

/**
 * A link to a page of the web site. A plain click calls `open` if it is given. All other clicks open the site in the
 * system's browser, because the program's window must never leave its page.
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

/** A link to a page of the web site that the program may also be able to show. */
export const SiteLink = ({ path, ...props }: LinkProps & { path: string; open?: () => void }) => (
  <OutwardLink address={siteAddress(path)} {...props} />
);
