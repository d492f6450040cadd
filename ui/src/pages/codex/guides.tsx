import { matchGuides, readCommunityGuides, type GuideLink, type GuideQuery } from "../../state/codex/guides";
import { SiteLink } from "../../widgets/links";
import { useAnswer } from "../../widgets/use-answer";
import { Section } from "../../widgets/views";

const badges: Record<string, string> = { raid: "Raid", dungeon: "Dungeon", class: "Class" };

/** The web site's guides about an entry. */
export function RelatedGuides(query: GuideQuery) {
  const written = useAnswer<GuideLink[]>([], () => readCommunityGuides(query), []);
  const guides = [...written.value, ...matchGuides(query)];
  if (guides.length === 0) return null;
  return (
    <Section title="Related Guides">
      <div class="codex-cards small">
        {guides.map(({ id, title, subtitle, category, href, reason }) => (
          <SiteLink key={id} class="codex-card" path={href} title={reason}>
            <header>
              <b>{title}</b>
              <span class="pill">{badges[category] ?? category}</span>
            </header>
            <small>{subtitle}</small>
          </SiteLink>
        ))}
      </div>
    </Section>
  );
}

/** Links to the guides that fit, in a short form for the side of a zone's page. */
export function GuideLinks(query: GuideQuery) {
  const guides = matchGuides(query);
  if (guides.length === 0) return null;
  return (
    <Section title="Guides">
      {guides.map(({ id, title, subtitle, href }) => (
        <SiteLink key={id} class="codex-row-link" path={href}>
          <span>
            {title} <small>{subtitle}</small>
          </span>
          →
        </SiteLink>
      ))}
    </Section>
  );
}
