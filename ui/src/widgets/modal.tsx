import type { ComponentChildren } from "preact";
import { useEffect, useRef } from "preact/hooks";
import * as overlays from "../state/overlays";

/** Takes the keyboard while it is shown and gives it back afterwards. */
function useFocus() {
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const before = document.activeElement as HTMLElement | null;
    if (!box.current?.contains(before)) box.current?.focus();
    return () => before?.focus();
  }, []);
  return box;
}

interface ModalProps {
  overlay: overlays.Overlay;
  /** What a screen reader calls it. */
  title: string;
  class?: string;
  children: ComponentChildren;
}

export function Modal({ overlay, title, children, ...props }: ModalProps) {
  const close = () => overlays.close(overlay);
  const box = useFocus();
  return (
    <div class="modal-backdrop" onMouseDown={(event) => event.target === event.currentTarget && close()}>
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
