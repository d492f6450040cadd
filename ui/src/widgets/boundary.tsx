import type { ComponentChildren } from "preact";
import { useErrorBoundary, useLayoutEffect, useRef } from "preact/hooks";
import { nonsense } from "../bridge/http";

const Nonsense = () => (
  <p class="stage-loading" role="alert">
    {nonsense}
  </p>
);

interface BoundaryProps {
  /** The answer that is drawn, where the children fetch it from a store by themselves. */
  of?: unknown;
  /** Stands there as long as the children cannot be drawn. */
  instead?: ComponentChildren;
  children: ComponentChildren;
}

/**
 * What cannot be drawn, because a server answered nonsense, takes nothing around it along. It is tried again when
 * whatever is around is drawn anew, as with the next answer.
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
