import { dismiss, error, lines, link, text, type ToastLink } from "../state/toast";

/** One bar for news and troubles. The live region is always there, or a screen reader would miss its first text. */
export function Toast() {
  return (
    <div role="status" aria-live="polite">
      {text.value && (
        <div class={`toast ${error.value ? "error" : ""}`}>
          <span>
            {lines.value.map((line) => (
              <p key={line}>{line}</p>
            ))}
          </span>
          {link.value && <LinkButton {...link.value} />}
          <button class="ghost" title="Dismiss" aria-label="Dismiss message" onClick={dismiss}>
            ✕
          </button>
        </div>
      )}
    </div>
  );
}

const LinkButton = ({ label, open }: ToastLink) => (
  <button
    onClick={() => {
      dismiss();
      open();
    }}
  >
    {label}
  </button>
);
