import type { ComponentChildren } from "preact";
import { useErrorBoundary, useLayoutEffect, useRef } from "preact/hooks";
import { nonsense } from "../bridge/http";

const Nonsense = () => (
  <p class="stage-loading" role="alert">
    {nonsense}
  </p>
);

interface BoundaryProps {
  /** The answer that the children draw. Needed if they read it from a store themselves. */
  of?: unknown;
  /** Shown while the children cannot be drawn. */
  instead?: ComponentChildren;
  children: ComponentChildren;
}

/**
 * If the server sent nonsense and the children cannot be drawn, the rest of the page still works. They are tried again
 * when the part around them is drawn again, for example with the next answer.
 */
export function Boundary({ children, of = children, instead = <Nonsense /> }: BoundaryProps) {
  const [failure, tryAgain] = useErrorBoundary((problem) => console.warn(problem));
  const tried = useRef(of);
  useLayoutEffect(() => {
    if (failure && tried.current !== of) tryAgain();
    tried.current = of;
  }, [of]);
  return <>{failure ? instead : children}</>;
}
