import { flavorTraits, type Flavor } from "./records";

/** Warcraft Logs requires an address to return to after the sign-in, although this kind of sign-in never uses it. */
export const callbackAddress = "http://localhost";

const domain = "warcraftlogs.com";
export const apiClientsPage = `https://www.${domain}/api/clients/`;

/** The site for a flavor. Warcraft Logs has a separate site for each version of the game. */
export const siteOf = (flavor: Flavor | undefined): string =>
  `https://${flavorTraits[flavor ?? "unknown"].warcraftLogsSite}.${domain}`;
