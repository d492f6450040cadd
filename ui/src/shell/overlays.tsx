import type { JSX } from "preact";
import { AccountModal } from "../pages/account";
import { AddonDetailsDrawer } from "../pages/addon-details";
import { CloneSetupModal } from "../pages/clone-setup";
import { ConfirmBackupModal } from "../pages/confirm-backup";
import { FolderDoctorModal } from "../pages/folder-doctor";
import { ShareListModal } from "../pages/share-list";
import { isOpen, overlayOrder, type Overlay } from "../state/overlays";
import { CommandPalette } from "./palette";

const drawings: Partial<Record<Overlay, () => JSX.Element | null>> = {
  palette: CommandPalette,
  account: AccountModal,
  addonDetails: AddonDetailsDrawer,
  confirmBackup: ConfirmBackupModal,
  cloneSetup: CloneSetupModal,
  folderDoctor: FolderDoctorModal,
  shareList: ShareListModal,
};

/** Drawn in reverse, so that what Escape closes first lies on top. */
export function Overlays() {
  return (
    <>
      {[...overlayOrder].reverse().map((overlay) => {
        const Drawing = isOpen(overlay) && drawings[overlay];
        return Drawing && <Drawing key={overlay} />;
      })}
    </>
  );
}
