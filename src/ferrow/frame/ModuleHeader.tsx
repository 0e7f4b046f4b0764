/*
 * Lays out the bar at the top of the mail frame from the props it is given and keeps no state of
 * its own. The accounts decide which controls work, and their count and the unified flag go on to
 * `MoreMenu`, which offers syncing and settings. The middle of the bar is an empty element handed
 * out through `slotRef`. `useHasOwnBar` reads the address to decide whether the bar gives way on a
 * phone.
 */
import { LoaderCircle, Mail, SquarePen } from "lucide-react";
import type { Ref } from "react";
import { useLocation } from "react-router";
import { classes } from "@/core/ui/classes";
import { openCompose, useAddressKey } from "../core/address";
import { Button } from "../core/kit/Button";
import { SidebarTrigger } from "../core/kit/sidebar";
import { ACCOUNTS_PATH, type MailAccountsContextValue } from "./accounts";
import { prefetchCreateEmail } from "./ComposeDialogHost";
import { MoreMenu } from "./MoreMenu";

interface ModuleHeaderProps {
  accounts: MailAccountsContextValue;
  /**
   * Drives only the spinner. `busy` is wider, since it also holds while a mail is being written,
   * and it disables the compose button.
   */
  isSwitching: boolean;
  slotRef: Ref<HTMLDivElement>;
}

/** An open mail and the settings have a bar of their own. On a phone that is enough. */
function useHasOwnBar() {
  const { pathname } = useLocation();
  const isReading = useAddressKey("threadId") !== null;
  // "/settings/general" hides the bar on a phone; "/settings/connections" keeps it.
  return isReading || (pathname.startsWith("/settings/") && pathname !== ACCOUNTS_PATH);
}

export function ModuleHeader({
  accounts: { accounts, busy, unified },
  isSwitching,
  slotRef,
}: ModuleHeaderProps) {
  // Without accounts the folder trigger is gone and composing is disabled, but `MoreMenu` still
  // renders, so the settings stay within reach. Hiding on a phone is done by CSS alone, so the
  // slot element stays mounted.
  const hasAccount = accounts.length > 0;
  return (
    <header
      className={classes(
        "flex h-12 shrink-0 items-center gap-1 border-line border-b px-1 md:gap-2 md:px-4",
        useHasOwnBar() && "max-md:hidden",
      )}
    >
      {hasAccount && <SidebarTrigger label="切换邮件文件夹" className="md:hidden" />}
      <div className="flex shrink-0 items-center gap-2 max-md:first:pl-3 lg:w-51">
        <Mail aria-hidden size={18} strokeWidth={1.75} className="text-accent max-sm:hidden" />
        {/* On a phone the workspace's own bar says it already, and the search needs the room. */}
        <h1 className="font-semibold text-lg max-sm:sr-only">邮箱</h1>
        <span role="status" className="text-faint sm:w-3.5">
          {isSwitching && (
            <>
              <LoaderCircle aria-hidden size={14} className="animate-spin" />
              <span className="sr-only">正在切换邮箱</span>
            </>
          )}
        </span>
      </div>
      <div id="mail-top-list-tools" ref={slotRef} className="flex min-w-0 flex-1 items-center" />
      <Button
        size="xs"
        aria-label="写邮件"
        title="写邮件"
        disabled={!hasAccount || busy}
        className="max-md:w-11 max-md:px-0"
        onClick={openCompose}
        onPointerEnter={prefetchCreateEmail}
        onFocus={prefetchCreateEmail}
      >
        <SquarePen />
        <span className="max-md:hidden">写邮件</span>
      </Button>
      <MoreMenu accountCount={accounts.length} unified={unified} />
    </header>
  );
}
