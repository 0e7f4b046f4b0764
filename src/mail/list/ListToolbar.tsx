/*
 * Fills the toolbar under the list in windows wider than a phone. With mails ticked it offers the
 * bulk actions, otherwise the way to the settings, the aggregate view and the list tools. It holds
 * no state of its own and switches on the filters and the selection in the store.
 */
import { Layers, Settings } from "lucide-react";
import { useNavigate } from "react-router";
import { ManagementAction, ManagementToolbar } from "@/core/ui";
import { isOverview } from "../rules/address";
import { useMail, useMailStore } from "../state/MailProvider";
import { BulkActions, DensityToggle, MarkAllRead, SelectAll, SortControl } from "./list-tools";

export function ListToolbar() {
  const store = useMailStore();
  const navigate = useNavigate();
  const filters = useMail((state) => state.filters);
  const hasSelection = useMail((state) => state.selection.size > 0);
  // False in the overview of rules, where no mails are listed. Select-all, density, sorting and
  // mark-all-read would have nothing to work on there, so they are dropped.
  const hasList = !isOverview(filters);
  return (
    <ManagementToolbar
      label="邮件助手管理"
      className="mail-assistant-management flex shrink-0 items-center gap-0.5 border-line border-t p-2"
    >
      {hasList && <SelectAll />}
      {hasSelection ? (
        <BulkActions />
      ) : (
        <>
          <ManagementAction label="邮箱设置" onClick={() => navigate("/settings?tab=mail")}>
            <Settings size={16} />
          </ManagementAction>
          <ManagementAction
            label="聚合管理"
            active={filters.view === "aggregate"}
            className="mr-auto"
            onClick={() => store.selectView("aggregate")}
          >
            <Layers size={16} />
          </ManagementAction>
          {hasList && (
            <>
              <DensityToggle />
              <SortControl />
              <MarkAllRead />
            </>
          )}
        </>
      )}
    </ManagementToolbar>
  );
}
