import { useRef } from "preact/hooks";
import { armoryRoute, keptHere } from "../../state/armory/route";
import { useScrollPlace } from "../../widgets/use-scroll-place";
import "./armory.css";
import { BuildPage } from "./build";
import { CharacterPage } from "./character";
import { Hub } from "./hub";
import { Planner, PlannerHeader } from "./planner";

const modes = { hub: Hub, character: CharacterPage, build: BuildPage, planner: Planner };

/** The armory: characters as they are in the game, and builds for them. */
export function ArmoryView() {
  const route = armoryRoute.value;
  const content = useRef<HTMLDivElement>(null);
  const keepPlace = useScrollPlace(content, keptHere("place", 0));
  const Page = modes[route.mode];
  return (
    <>
      {route.mode === "planner" && <PlannerHeader />}
      <div ref={content} class="stage-content armory-page" onScroll={keepPlace}>
        <Page />
      </div>
    </>
  );
}
