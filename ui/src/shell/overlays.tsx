import type { JSX } from "preact";
import { useEffect } from "preact/hooks";
import { AccountModal } from "../pages/account";
import { AddonDetailsDrawer } from "../pages/addon-details";
import { CloneSetupModal } from "../pages/clone-setup";
import { ConfirmBackupModal } from "../pages/confirm-backup";
import { FolderDoctorModal } from "../pages/folder-doctor";
import { ShareListModal } from "../pages/share-list";
import { isOpen, overlayOrder, returnFocus, topmost, type Overlay } from "../state/overlays";
import { CommandPalette } from "./palette";

const drawings: Record<Overlay, () => JSX.Element | null> = {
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
  const open = overlayOrder.filter(isOpen).reverse();
  useEffect(returnFocus, [topmost.value]);
  return (
    <>
      {open.map((overlay) => {
        const Drawing = drawings[overlay];
        return (
          <div key={overlay} inert={overlay !== topmost.value}>
            <Drawing />
          </div>
        );
      })}
    </>
  );
}
