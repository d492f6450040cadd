import type { ComponentChildren } from "preact";
import { Tabs, type TabsProps } from "./tabs";

interface HeaderProps {
  title: string;
  /** What is drawn beside the page's title. */
  chip?: ComponentChildren;
  subtitle: ComponentChildren;
  hasTabs?: boolean;
  children?: ComponentChildren;
}

/** The top of a page: its title, and on the right the buttons for the page. */
export function StageHeader({ title, chip, subtitle, hasTabs, children }: HeaderProps) {
  return (
    <header class={`stage-header ${hasTabs ? "has-tabs" : ""}`}>
      <div class="stage-title-group">
        <div class="stage-title-line">
          <h1 class="stage-title">{title}</h1>
          {chip}
        </div>
        <div class="stage-subtitle">{subtitle}</div>
      </div>
      <div class="header-actions">{children}</div>
    </header>
  );
}

export function StageTabs<Id extends string>({ tabs, ...props }: TabsProps<Id>) {
  const counted = tabs.map(({ count, ...tab }) => ({
    ...tab,
    count: count !== undefined && <span class="stage-tab-count">{count}</span>,
  }));
  return <Tabs look="stage-tab" tabs={counted} {...props} />;
}

/**
 * If a path is too long, its beginning is cut off, because paths differ at the end. For this the text runs from right
 * to left, and the invisible marks around it keep the letters in order.
 */
export const FilePath = ({ path }: { path: string }) => (
  <span class="file-path">{`\u200e${path}\u200e`}</span>
);

/** Drawn in place of an answer that could not be loaded. */
export const Unanswered = ({ why, again }: { why: string; again: () => void }) => (
  <div class="card empty-card">
    <p>{why}</p>
    <button onClick={again}>Try again</button>
  </div>
);

/** Drawn in place of what our server would tell, as long as there is none. `text` says what the page can do without it. */
export const NoCloud = (card: { text: string; children?: ComponentChildren }) => (
  <EmptyCard title="There is no Tallowick Cloud yet" {...card} />
);

/** Drawn in place of a list that is empty. */
export function EmptyCard({
  title,
  text,
  children,
}: {
  title: string;
  text: ComponentChildren;
  children?: ComponentChildren;
}) {
  return (
    <div class="card empty-card">
      <h2>{title}</h2>
      <p>{text}</p>
      {children}
    </div>
  );
}
