/*
 * Offers the actions for the threads selected in bulk and shows how many there are. The selection
 * comes from the shared mail state, and with none selected the bar renders nothing. Each button
 * runs its action on the ids of the current render and then empties the selection, which makes the
 * bar disappear.
 */
import { Archive, MailOpen, Star, Trash2, X } from "lucide-react";
import { useOptimisticActions } from "../../core/actions/useOptimisticActions";
import { useMailState } from "../../core/data/view-state";
import { IconButton } from "../../core/kit/Button";
import { messages } from "../../locales";
import { MailListManagementToolbar } from "./list-states";
import { setSelection } from "./selection";

export function BulkActionBar({ folder }: { folder: string }) {
  const [{ bulkSelected: ids }] = useMailState();
  const actions = useOptimisticActions();
  if (ids.length === 0) return null;
  const count = `已选 ${ids.length} 封`;
  // Each entry is label, icon and action. The last has no action, as leaving the selection is what
  // every button does anyway. Labels serve as React keys and must differ.
  const buttons = [
    [messages["common.mail.markAsRead"](), MailOpen, () => actions.optimisticMarkAsRead(ids)],
    [messages["common.mail.starAll"](), Star, () => actions.optimisticToggleStar(ids, true)],
    [
      messages["common.mail.archive"](),
      Archive,
      () => actions.optimisticMoveThreadsTo(ids, folder, "archive"),
    ],
    [messages["common.mail.moveToBin"](), Trash2, () => actions.optimisticDeleteThreads(ids)],
    ["退出批量选择", X],
  ] as const;
  // What lies in the bin can't be moved there.
  const offered = folder === "bin" ? buttons.filter(([, Icon]) => Icon !== Trash2) : buttons;
  return (
    <MailListManagementToolbar label="邮件批量管理">
      <span aria-live="polite" title={count} className="min-w-0 flex-1 truncate">
        {count}
      </span>
      {offered.map(([label, Icon, act]) => (
        <IconButton
          key={label}
          label={label}
          onClick={() => {
            // The action already holds its `ids`, so emptying the selection afterwards takes
            // nothing away from it.
            act?.();
            setSelection([]);
          }}
        >
          <Icon />
        </IconButton>
      ))}
    </MailListManagementToolbar>
  );
}
