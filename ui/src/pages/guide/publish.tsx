import { packFlavors } from "../../bridge/records";
import * as packs from "../../state/guide/packs";
import { packSides } from "../../state/guide/template";
import { Choice } from "../../widgets/field";
import { PublishForm } from "../packs/publish-form";

const flavors = packFlavors.map(({ word, label }) => [word, label] as const);

export function PublishGuideModal() {
  const form = packs.form.value;
  if (!form) return null;
  const { isRenewal, newer, texts } = form;
  return (
    <PublishForm
      overlay="publishGuide"
      kind="Leveling Pack"
      isRenewal={isRenewal}
      newer={newer}
      texts={texts}
      labels={{
        tagline: "Tagline",
        description: "Description / Route Notes (optional)",
        upload: "Upload Leveling Pack",
      }}
      examples={{
        tagline: "e.g. Alliance speedrun route without dungeons",
        description: "Describe target classes, dungeon skips, gold-saving tips, or changelog...",
        tags: "1-60, hyjal, speedrun, solo, gold-saver",
      }}
      onPull={packs.pullNewer}
      onPublish={packs.publish}
    >
      <Choice
        label="Faction"
        value={texts.fields.faction}
        options={packSides}
        onChange={(faction) => texts.write({ faction })}
      />
      <Choice
        label="WoW Flavor"
        value={texts.fields.flavor}
        options={flavors}
        onChange={(flavor) => texts.write({ flavor })}
      />
    </PublishForm>
  );
}
