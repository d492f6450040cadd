import type { JSX } from "preact";
import { useEffect } from "preact/hooks";
import { AccountModal } from "../pages/account";
import { AddonDetailsDrawer } from "../pages/addons/details";
import { CloneSetupModal } from "../pages/addons/clone-setup";
import { ConfirmBackupModal } from "../pages/backups/confirm";
import { FolderDoctorModal } from "../pages/addons/folder-doctor";
import { ShareListModal } from "../pages/addons/share-list";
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
