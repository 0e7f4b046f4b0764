import { Tag, UserRound } from "lucide-react";
import { useEffect } from "react";
import { Menu, MenuItem } from "@/core/ui";
import { senderLabel } from "../rules/mail-texts";
import { useMail, useMailStore } from "../state/MailProvider";

export function MailContextMenu() {
  const store = useMailStore();
  const menu = useMail((state) => state.contextMenu);

  // A click into the frame of a mail reaches this window only as a loss of the focus.
  useEffect(() => {
    const close = () => store.setState({ contextMenu: null });
    window.addEventListener("blur", close);
    return () => window.removeEventListener("blur", close);
  }, [store]);

  if (!menu) return null;
  const { mail, x, y } = menu;
  const close = () => store.setState({ contextMenu: null });
  const choose = (act: () => void) => () => {
    close();
    act();
  };
  return (
    <Menu key={`${x} ${y}`} label="邮件聚合" anchor={{ x, y }} onClose={close} className="w-59.5">
      <p className="px-2 py-1 text-faint text-xs">聚合</p>
      <MenuItem icon={<UserRound size={14} />} onSelect={choose(() => store.aggregateSender(mail))}>
        聚合 {senderLabel(mail)} 的所有邮件
      </MenuItem>
      <MenuItem icon={<Tag size={14} />} onSelect={choose(() => store.openAggregateDialog(mail, "subject"))}>
        聚合特定主题关键词的邮件
      </MenuItem>
    </Menu>
  );
}
