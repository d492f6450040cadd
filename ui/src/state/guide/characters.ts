import { desktopApi } from "../../bridge/desktop";
import type { GuideCharacterRecord } from "../../bridge/records";
import { loadCooldowns } from "../cooldowns";
import { askFirst } from "../question";
import { attempt, showInfo } from "../toast";
import { changeGuide, changeCharacter, character } from "./guide";

// The characters that the guide knows, and backups of them.

export async function select({ id }: GuideCharacterRecord): Promise<void> {
  if (id !== character.value?.id) await changeGuide((client) => desktopApi.selectGuideCharacter(client, id));
}

export const add = (name: string) => changeGuide((client) => desktopApi.addGuideCharacter(client, name));

export const rename = (name: string) =>
  changeCharacter((client, id) => desktopApi.renameGuideCharacter(client, id, name));

export const askToDelete = ({ id, name }: GuideCharacterRecord) =>
  askFirst({
    title: "Delete character progress?",
    text: `Remove ${name} and their saved leveling progress from Tallowick?`,
    answer: "Delete",
    run: async () => {
      await changeGuide((client) => desktopApi.deleteGuideCharacter(client, id));
      await loadCooldowns(); // the cooldowns of the removed character are gone, too
    },
  });

export const importBackup = () =>
  attempt(async () => {
    const text = await desktopApi.readJsonFile();
    if (text === null) return;
    await changeGuide(
      (client) => desktopApi.importGuideBackup(client, text),
      "Imported guide progress backup.",
    );
  });

export const exportBackup = () =>
  attempt(async () => {
    const today = new Date().toISOString().slice(0, 10);
    const text = await desktopApi.exportGuideBackup();
    if (await desktopApi.saveTextFile(`wow-forever-progress-${today}.json`, text)) {
      showInfo("Exported guide progress backup.");
    }
  });
