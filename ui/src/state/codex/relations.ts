import type { CodexEdge, SpawnZone } from "../../bridge/codex";
import { webApi } from "../../bridge/web";
import { serviceFlavor as flavor } from "../clients";

// An entry without an id has no relations.

export const readEdges = async (kind: string, id: number): Promise<CodexEdge[]> =>
  id > 0 ? webApi.listCodexEdges(kind, id, flavor.value) : [];

export const readSpawns = async (kind: string, id: number): Promise<SpawnZone[]> =>
  id > 0 ? webApi.listCodexSpawns(kind, id, flavor.value) : [];
