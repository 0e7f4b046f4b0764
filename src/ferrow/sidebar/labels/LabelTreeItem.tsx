/*
 * Draws a node of the label tree and, once unfolded, its children by means of itself. A node with
 * a label opens the account's inbox filtered by it; a group without one only folds and unfolds.
 * Rows that can be deleted are wrapped in DeleteLabelButton.
 */
import type { MailConnection } from "common/webmail";
import { Tag } from "lucide-react";
import { useState } from "react";
import { useLabelsParam } from "../../core/data/labels";
import { SidebarMenuButton, SidebarRow } from "../../core/kit/sidebar";
import { ExpandToggle } from "../ExpandToggle";
import { MailboxButton } from "../MailboxButton";
import { DeleteLabelButton } from "./DeleteLabelButton";
import { type LabelTreeNode, nodeKey } from "./label-tree";

export function LabelTreeItem({ node, account }: { node: LabelTreeNode; account: MailConnection }) {
  const { name, label, count, children } = node;
  const chosenIds = useLabelsParam().labels;
  const [isOpen, setOpen] = useState(false);
  const isGroup = children.length > 0;

  // The tag gives way to the toggle in a group, and a count of 0 is left out.
  const content = (
    <>
      {!isGroup && <Tag />}
      <span className="truncate">{name}</span>
      {count > 0 && (
        <span className="ml-auto font-normal text-faint text-xs tabular-nums">{count.toLocaleString()}</span>
      )}
    </>
  );
  // The open state in the class is that of the context menu around a plain row, which stays
  // highlighted while its menu is open.
  const row = (
    <SidebarRow className={isGroup ? "md:gap-1 md:pl-1" : "data-[state=open]:bg-hover"}>
      {isGroup && <ExpandToggle subject={name} isOpen={isOpen} onToggle={setOpen} />}
      {label ? (
        <MailboxButton
          to={[account.id, "inbox", label.id]}
          title={label.name}
          isActive={chosenIds.includes(label.id)}
        >
          {content}
        </MailboxButton>
      ) : (
        <SidebarMenuButton title={name} onClick={() => setOpen(!isOpen)}>
          {content}
        </SidebarMenuButton>
      )}
    </SidebarRow>
  );

  // A group gets no menu even if it is a label itself, as "Work" is above "Work/Projects".
  // Microsoft accounts get none at all.
  if (!isGroup && label && account.providerId !== "microsoft")
    return (
      <DeleteLabelButton labelId={label.id} connectionId={account.id}>
        {row}
      </DeleteLabelButton>
    );
  return (
    <>
      {row}
      {isOpen && (
        <div className="ml-[15px] border-line border-l pl-1 max-md:ml-[21px]">
          {children.map((child) => (
            <LabelTreeItem key={nodeKey(child)} node={child} account={account} />
          ))}
        </div>
      )}
    </>
  );
}
