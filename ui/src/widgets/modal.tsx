import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import * as overlays from "../state/overlays";

interface ModalProps {
  /** Its row in the table of dialogs. */
  overlay: string;
  /** What a screen reader calls it. */
  title: string;
  class?: string;
  /** Something is written here, or waits for the player elsewhere: a click beside the dialog does not end it. */
  isKept?: boolean;
  children: ComponentChildren;
}

export function Modal({ overlay, title, isKept = false, children, ...props }: ModalProps) {
  const close = () => overlays.close(overlay);
  const box = useRef<HTMLDivElement>(null);
  // A field that is there to be filled in takes the keyboard first: it says `autofocus`.
  useLayoutEffect(() => (box.current?.querySelector<HTMLElement>("[autofocus]") ?? box.current)?.focus(), []);
  return (
    <div
      class="modal-backdrop"
      onMouseDown={(event) => !isKept && event.target === event.currentTarget && close()}
    >
      <div
        ref={box}
        class={`detail-modal ${props.class ?? ""}`}
        role="dialog"
        aria-modal
        aria-label={title}
        tabIndex={-1}
      >
        {children}
        <button class="modal-close-btn" title="Close (Esc)" aria-label="Close" onClick={close}>
          ✕
        </button>
      </div>
    </div>
  );
}
