import { signal } from "@preact/signals";
import type { MachineInfo } from "../bridge/records";

/** This computer, as its backups name it. */
export const machine = signal<MachineInfo | null>(null);
