import { useLayoutEffect } from "preact/hooks";
import { nonsense } from "../bridge/http";
import { AccountModal } from "../pages/account";
import { CloneSetupModal } from "../pages/addons/clone-setup";
import { FolderDoctorModal } from "../pages/addons/folder-doctor";
import { KeyModal } from "../pages/addons/key-notice";
import { ShareListModal } from "../pages/addons/share-list";
import { ConfirmBackupModal } from "../pages/backups/confirm";
import { CreatePackModal, ImportPackModal, PublishPackModal } from "../pages/packs/dialogs";
import { QuestionModal } from "../pages/question";
import { arrange, stack, takeWaiting, topmost, type Layer } from "../state/overlays";
import { Boundary } from "../widgets/boundary";
import { lazy, type View } from "../widgets/lazy";
import { Modal } from "../widgets/modal";
import { giveBack } from "./keyboard-place";
import { CommandPalette } from "./palette";

const WarcraftLogsHelp = lazy("Guide", () =>
  import("../pages/warcraft-logs/help").then((chunk) => chunk.WarcraftLogsHelp),
);
const marketDialogs = () => import("../pages/market/dialogs");

/**
 * Every dialog, in the order in which Escape closes them. The first one is on top. To add a dialog, add a file and a
 * row here.
 */
const dialogs: (Layer & { draw: View })[] = [
  { id: "palette", draw: CommandPalette, outlivesClient: true },
  { id: "account", draw: AccountModal, outlivesClient: true },
  { id: "question", draw: QuestionModal },
  {
    id: "guideHelp",
    draw: lazy("Help", () => import("../pages/guide/help").then((chunk) => chunk.GuideHelpModal)),
  },
  {
    id: "publishGuide",
    draw: lazy("Upload", () => import("../pages/guide/publish").then((chunk) => chunk.PublishGuideModal)),
  },
  {
    id: "guidePacks",
    draw: lazy("Leveling Packs", () => import("../pages/guide/packs").then((chunk) => chunk.GuidePacksModal)),
  },
  { id: "curseforgeKey", draw: KeyModal, outlivesClient: true },
  {
    id: "addonDetails",
    draw: lazy("Details", () => import("../pages/addons/details").then((chunk) => chunk.AddonDetailsDrawer)),
  },
  { id: "warcraftLogsHelp", draw: WarcraftLogsHelp, outlivesClient: true },
  { id: "confirmBackup", draw: ConfirmBackupModal },
  { id: "cloneSetup", draw: CloneSetupModal },
  { id: "folderDoctor", draw: FolderDoctorModal },
  { id: "shareList", draw: ShareListModal },
  { id: "publishPack", draw: PublishPackModal },
  { id: "createPack", draw: CreatePackModal },
  { id: "importPack", draw: ImportPackModal },
  {
    id: "gearPicker",
    draw: lazy("Codex items", () => import("../pages/armory/picker").then((chunk) => chunk.GearPicker)),
  },
  { id: "marketCandles", draw: lazy("prices", () => marketDialogs().then((chunk) => chunk.CandlesModal)) },
  { id: "marketList", draw: lazy("lists", () => marketDialogs().then((chunk) => chunk.ListNameModal)) },
  { id: "marketAddItem", draw: lazy("items", () => marketDialogs().then((chunk) => chunk.AddItemModal)) },
];
arrange(dialogs);

const NonsenseModal = ({ overlay }: { overlay: string }) => (
  <Modal overlay={overlay} class="share-modal" title={nonsense}>
    <p>{nonsense}</p>
  </Modal>
);

export function Overlays() {
  // Some frames later, the player may already write in another field.
  useLayoutEffect(() => giveBack(takeWaiting()), [topmost.value]);
  // The last one drawn is on top, so the order is reversed.
  const drawn = dialogs.filter(({ id }) => stack.value.includes(id)).reverse();
  return (
    <>
      {drawn.map(({ id, draw: Dialog }) => (
        <div key={id} class="app-overlay" inert={id !== topmost.value}>
          <Boundary instead={<NonsenseModal overlay={id} />}>
            <Dialog />
          </Boundary>
        </div>
      ))}
    </>
  );
}
