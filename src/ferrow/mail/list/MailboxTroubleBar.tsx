import { Settings } from "lucide-react";
import { Link } from "react-router";
import { IconButton } from "../../core/kit/Button";
import { MailListManagementToolbar } from "./list-states";

interface MailboxTroubleBarProps {
  text: string;
  /** Which mailboxes are meant, where the list shows several. */
  mailboxes?: string;
}

/** Below mail that is shown all the same: otherwise nobody would know that it may be old. */
export const MailboxTroubleBar = ({ text, mailboxes }: MailboxTroubleBarProps) => (
  <MailListManagementToolbar label="邮箱连接管理">
    <span role="status" title={text} className="line-clamp-2 min-w-0 flex-1 text-warning leading-tight">
      {text}
    </span>
    <IconButton asChild label="管理邮箱连接" title={mailboxes}>
      <Link to="/settings/connections">
        <Settings />
      </Link>
    </IconButton>
  </MailListManagementToolbar>
);
