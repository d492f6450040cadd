import { pages, type Page } from "../pages/table";
import * as account from "../state/account";
import { goTo, page } from "../state/page";
import { appVersion } from "../state/updates";
import { BrandMark, UserIcon } from "../widgets/icons";
import { ClientPicker } from "./client-picker";

function PageButton({ id, button, draw }: Page) {
  if (!button) return null;
  const isActive = page.value === id || button.activeFor?.includes(page.value);
  const badge = button.badge?.();
  const open = () => {
    goTo(id);
    button.onOpen?.();
  };
  return (
    <button
      class={`nav-item ${isActive ? "active" : ""}`}
      title={button.title}
      aria-current={isActive ? "page" : undefined}
      onMouseEnter={draw.load}
      onFocus={draw.load}
      onClick={open}
    >
      <button.icon />
      <span>{button.label}</span>
      {badge && <span class={`nav-badge ${badge.accent ? "accent" : ""}`}>{badge.text}</span>}
    </button>
  );
}

const buttonsAt = (place: "library" | "footer") =>
  pages.filter(({ button }) => button?.place === place).map((row) => <PageButton key={row.id} {...row} />);

function AccountButton() {
  if (!account.hasCloud.value) return null;
  const isLoggedIn = account.loggedIn.value;
  const title = isLoggedIn
    ? `Signed in with Battle.net as ${account.battletag.value}`
    : "Sign in with Blizzard Battle.net to publish & sync community packs";
  return (
    <button
      class={`nav-item account-nav-item ${isLoggedIn ? "logged-in" : ""}`}
      title={title}
      onClick={() => account.openAccountModal()}
    >
      <UserIcon />
      <span class="account-nav-label">{isLoggedIn ? account.battletag.value : "Battle.net Sign In"}</span>
      {isLoggedIn && <span class="bnet-online-dot" />}
    </button>
  );
}

export function Sidebar() {
  return (
    <aside class="sidebar">
      <div class="brand-row">
        <BrandMark />
        <span class="brand-title">Tallowick</span>
        {appVersion.value && <span class="version-chip">v{appVersion.value}</span>}
      </div>
      <ClientPicker />
      <nav class="nav-section" aria-label="Library">
        <span class="nav-label">Library</span>
        {buttonsAt("library")}
      </nav>
      <footer class="sidebar-footer">
        <AccountButton />
        {buttonsAt("footer")}
      </footer>
    </aside>
  );
}
