import type { Flavor } from "./records";

/** Warcraft Logs asks for an address to return to, which this kind of sign-in never uses. */
export const callbackAddress = "http://localhost";

const domain = "warcraftlogs.com";
export const apiClientsPage = `https://www.${domain}/api/clients/`;

const sites: Record<Flavor, string> = {
  retail: "www",
  retail_ptr: "www",
  retail_beta: "www",
  forever: "forever",
  classic_anniversary: "fresh",
  classic_era: "vanilla",
  classic: "classic",
  classic_ptr: "classic",
  unknown: "www",
};

/** Each version of the game has a site of its own. */
export const siteOf = (flavor: Flavor | undefined): string =>
  `https://${sites[flavor ?? "unknown"]}.${domain}`;
