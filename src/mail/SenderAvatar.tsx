import type { EmailRow } from "common/mail";
import { classes } from "@/core/ui";
import { DEFAULT_COLOR } from "./rules/mail-texts";

interface SenderAvatarProps {
  mail: EmailRow;
  /** Gives the letter. */
  name?: string;
  className?: string;
}

/** In the colour of the mailbox that the mail came to. */
export const SenderAvatar = ({
  mail,
  name = mail.from_name || mail.from_address || "?",
  className,
}: SenderAvatarProps) => (
  <span
    aria-hidden
    style={{ backgroundColor: mail.account_color || DEFAULT_COLOR }}
    className={classes(
      "flex shrink-0 select-none items-center justify-center rounded-full font-medium text-sm text-white",
      className,
    )}
  >
    {[...name][0]?.toUpperCase()}
  </span>
);
