/*
 * Builds the list side of a single folder, from search and toolbar to the bulk actions, and hands
 * it to MailWorkspace, which puts the reader beside it. The folder and the default connection
 * steer it: a change of either drops the bulk selection, and a sync error of the connection adds a
 * bar below the list. Moving the pointer over the list switches its shortcuts on and off.
 */
import { useEffect } from "react";
import { readAddressKey } from "../core/address";
import { useDefaultConnection } from "../core/data/connections";
import { useFolder } from "../core/data/thread-list";
import { clearBulkSelectionAtom, store } from "../core/data/view-state";
import { disableScope, enableScope } from "../keys/hotkeys";
import { CategorySearch } from "./categories/CategorySearch";
import { navigationItemOf } from "./categories/FolderSwitcher";
import { MailFilters } from "./categories/MailFilters";
import { BulkActionBar } from "./list/BulkActionBar";
import { MailboxTroubleBar } from "./list/MailboxTroubleBar";
import { MailList } from "./list/MailList";
import { MailListToolbar } from "./list/MailListToolbar";
import { MailWorkspace } from "./MailWorkspace";

function offerToHandleMailto() {
  try {
    // The optional call passes over browsers without this method, and the catch keeps a refusal
    // from breaking the page. The browser puts the encoded mailto link in place of %s.
    navigator.registerProtocolHandler?.("mailto", "/api/mailto-handler?mailto=%s");
  } catch (error) {
    console.error("Failed to register protocol handler:", error);
  }
}

/** Beside an open thread the list has its keys while the pointer is over it. */
const KEYS_UNDER_POINTER = {
  onPointerEnter: () => enableScope("mail-list"),
  // The address is read when the pointer leaves, not when the page is drawn. With no thread open
  // the list keeps its keys wherever the pointer is.
  onPointerLeave: () => readAddressKey("threadId") && disableScope("mail-list"),
};

/** One folder of the active mailbox. */
export function MailPage() {
  const folder = useFolder() ?? "inbox";
  // Until the connection has loaded, both are undefined: no trouble bar is shown, and the arrival
  // of the id runs the clean-up of the selection once.
  const { id: mailboxId, syncError } = useDefaultConnection().data ?? {};
  useEffect(offerToHandleMailto, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a selection never outlives the list that shows it
  useEffect(() => () => store.set(clearBulkSelectionAtom), [folder, mailboxId]);

  const list = (
    <div className="flex h-full flex-col">
      <CategorySearch folder={folder} />
      <MailListToolbar
        title={navigationItemOf(folder)?.title ?? "收件箱"}
        filters={<MailFilters folder={folder} />}
      />
      <div className="relative min-h-0 flex-1" {...KEYS_UNDER_POINTER}>
        <MailList folder={folder} />
      </div>
      {syncError && <MailboxTroubleBar text={syncError} />}
      <BulkActionBar folder={folder} />
    </div>
  );
  return <MailWorkspace list={list} />;
}
