import { accept, dismiss, error, errorKind, lines, offers, text, withdraw, type Offer } from "../state/toast";
import { Remedy } from "../widgets/remedy";

/**
 * One bar shows news and problems, and each thing that can be undone or opened has a bar of its own. They have a room of
 * their own below the page, because the window has no place without buttons that they could cover. The live region is
 * always on the page, because a screen reader would miss the first text of a new one.
 */
export function Toast() {
  return (
    <div class="toasts" role="status" aria-live="polite">
      {text.value && (
        <div class={`toast ${error.value ? "error" : ""}`}>
          <span>
            {lines.value.map((line) => (
              <p key={line}>{line}</p>
            ))}
          </span>
          <Remedy kind={errorKind.value} />
          <Dismiss onClick={dismiss} />
        </div>
      )}
      {offers.value.length > 0 && (
        <div class="toast-offers">
          {offers.value.map((offer) => (
            <OfferBar key={offer} offer={offer} />
          ))}
        </div>
      )}
    </div>
  );
}

const Dismiss = ({ onClick }: { onClick: () => void }) => (
  <button class="ghost" title="Dismiss" aria-label="Dismiss message" onClick={onClick}>
    ✕
  </button>
);

const OfferBar = ({ offer }: { offer: Offer }) => (
  <div class="toast">
    <span>{offer.text}</span>
    <button onClick={() => accept(offer)}>{offer.label}</button>
    <Dismiss onClick={() => withdraw(offer)} />
  </div>
);
