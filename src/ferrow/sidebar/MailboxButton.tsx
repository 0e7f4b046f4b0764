/*
 * Turns a click into a switch of mailbox and folder, and closes the mobile sidebar only when that
 * switch reports success.
 */
import type { ComponentProps } from "react";
import { classes } from "@/core/ui/classes";
import { SidebarMenuButton, useSidebar } from "../core/kit/sidebar";
import { useMailAccounts } from "../frame/accounts";

interface MailboxButtonProps extends ComponentProps<typeof SidebarMenuButton> {
  to: [account: string, folder: string, label?: string];
}

/** An entry that leads to a folder of one mailbox, or of all. */
export function MailboxButton({ to, className, ...rest }: MailboxButtonProps) {
  const accounts = useMailAccounts();
  const { setOpenMobile } = useSidebar();

  async function choose() {
    // Without accounts the call yields undefined, so the sidebar stays open just as after a
    // refused switch.
    if (await accounts?.switchMailbox(...to)) setOpenMobile(false);
  }

  return (
    <SidebarMenuButton
      {...rest}
      disabled={accounts?.busy}
      onClick={choose}
      className={classes("disabled:cursor-progress", className)}
    />
  );
}
