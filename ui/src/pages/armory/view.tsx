import { useLayoutEffect, useRef } from "preact/hooks";
import { armoryRoute } from "../../state/armory/route";
import "./armory.css";
import { BuildPage } from "./build";
import { CharacterPage } from "./character";
import { Hub } from "./hub";
import { Planner } from "./planner";

const modes = { hub: Hub, character: CharacterPage, build: BuildPage, planner: Planner };

/** Characters as they stand in the game, and what they could become. */
export function ArmoryView() {
  const route = armoryRoute.value;
  const content = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => void (content.current!.scrollTop = 0), [route]);
  const Page = modes[route.mode];
  return (
    <div ref={content} class="stage-content armory-page">
      <Page />
    </div>
  );
}
