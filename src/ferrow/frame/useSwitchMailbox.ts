/*
 * Carries out a change of mailbox: it closes what belongs to the old one, activates the new one on
 * the server if need be, and then navigates. A lock lets one switch run at a time, and the boolean
 * result tells the caller whether it went through.
 */
import { useCallback, useRef, useState } from "react";
import { useLocation, useNavigate } from "react-router";
import { toast } from "sonner";
import { isComposeOpen, setAddressKeys } from "../core/address";
import { useDefaultConnection } from "../core/data/connections";
import { clearBulkSelectionAtom, store } from "../core/data/view-state";
import { useActivateMailbox } from "./active-mailbox";
import { switchTarget } from "./switchTarget";

export function useSwitchMailbox() {
  const navigate = useNavigate();
  const { pathname } = useLocation();
  const activeId = useDefaultConnection().data?.id;
  const activate = useActivateMailbox();
  const [isSwitching, setSwitching] = useState(false);
  // The state comes too late for a second click in the same moment.
  const isLocked = useRef(false);

  const switchMailbox = useCallback(
    async (account: string, folder?: string, label?: string) => {
      // Refused calls return before anything is touched, so selection and open thread survive.
      if (!account || isLocked.current || isComposeOpen()) return false;
      isLocked.current = true;
      store.set(clearBulkSelectionAtom);
      // Must come before `activate`, while the thread's own mailbox is still active. A switch that
      // fails later does not bring them back.
      setAddressKeys({ threadId: null, reading: null, draftId: null, mode: null, activeReplyId: null });
      try {
        // "all" has no connection to activate, and for the active mailbox only folder or label can
        // change.
        if (account !== "all" && account !== activeId) {
          setSwitching(true);
          await activate(account);
        }
        const target = switchTarget(pathname, account, folder, label);
        // Choosing what is already shown replaces the history entry, so that going back takes no
        // extra step.
        navigate(target, { replace: target === pathname + location.search });
        return true;
      } catch (error) {
        // A refusal by the server skips the navigation, so the folder stays as it was.
        toast.error((error as Error).message || "切换邮箱失败");
        return false;
      } finally {
        isLocked.current = false;
        setSwitching(false);
      }
    },
    [navigate, pathname, activeId, activate],
  );

  return { switchMailbox, isSwitching, activeId };
}
