import type { MailConnection } from "common/webmail";
import { classes } from "@/core/ui/classes";

const COLORS = ["#3b82f6", "#10b981", "#f59e0b", "#8b5cf6", "#ec4899", "#14b8a6"];

function accountColor(address: string) {
  const hash = [...address.toLowerCase()].reduce(
    (sum, character) => (sum * 31 + character.charCodeAt(0)) >>> 0,
    0,
  );
  return COLORS[hash % COLORS.length];
}

export function AccountAvatar({ account, className }: { account: MailConnection; className?: string }) {
  const [first = ""] = account.name || account.email;
  return (
    <span
      aria-hidden
      style={{ backgroundColor: accountColor(account.email) }}
      className={classes("mail-account-avatar", className)}
    >
      {first.toUpperCase()}
    </span>
  );
}
