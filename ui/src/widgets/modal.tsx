import type { ComponentChildren } from "preact";
import { useId, useLayoutEffect, useRef } from "preact/hooks";
import * as overlays from "../state/overlays";

interface ModalProps {
  /** The dialog's row in the table of dialogs. */
  overlay: string;
  /** The name for screen readers. */
  title: string;
  class?: string;
  /**
   * Set if the dialog has unsaved text or waits for the player's work in another window. Then a click beside the dialog
   * does not close it.
   */
  isKept?: boolean;
  children: ComponentChildren;
}

export function Modal({ overlay, title, isKept = false, children, ...props }: ModalProps) {
  const close = () => overlays.close(overlay);
  const box = useRef<HTMLDivElement>(null);
  const id = useId();
  // Screen readers read the dialog's first texts when it opens. They cannot find texts on the page by themselves.
  useLayoutEffect(() => {
    const texts = [...box.current!.querySelectorAll(":scope > p")];
    texts.forEach((text, index) => (text.id = `${id}-${index}`));
    box.current!.setAttribute("aria-describedby", texts.map((text) => text.id).join(" "));
  }, []);
  // If a field has `autofocus`, it gets the keyboard focus, otherwise the dialog itself does.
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
