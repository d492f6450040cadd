import { signal } from "@preact/signals";
import { desktopApi } from "../bridge/desktop";
import type { MachineInfo } from "../bridge/records";
import { attempt } from "./toast";

/** This computer's name and data, which backups contain. */
export const machine = signal<MachineInfo | null>(null);

export const openInBrowser = (address: string): void =>
  void attempt(async () => void (await desktopApi.openExternal(address)));

export const showInFileManager = (path: string): void =>
  void desktopApi.revealInFileManager(path).catch(() => {});
