/*
 * Holds the controls for sorting, density, selection and bulk work that the bars around the mail
 * list are put together from. They take little or nothing from their parent and talk to the store
 * or the preferences directly, so the same control can stand in either bar. The selection in the
 * store ties them together: the select-all box changes it, and the bulk actions run on it.
 */
import { ArrowUpDown, CheckCheck, Mail, MailOpen, Rows3, Rows4, Star, Trash2, X } from "lucide-react";
import { Button, Checkbox, ManagementAction, Spinner } from "@/core/ui";
import { SORT_ORDERS } from "../rules/sorting";
import { isAllSelected } from "../state/bulk-actions";
import { useMail, useMailStore } from "../state/MailProvider";
import { useDensity } from "./useDensity";

// The controls of the list. A phone has them above it, a wider window in the toolbar below.

export function DensityToggle() {
  // The label names what a press will do, not the present state: a comfortable list offers the
  // switch to compact.
  const { isComfortable, toggle } = useDensity();
  return (
    <ManagementAction label={isComfortable ? "切换为紧凑列表" : "切换为舒适列表"} onClick={toggle}>
      {isComfortable ? <Rows4 size={16} /> : <Rows3 size={16} />}
    </ManagementAction>
  );
}

export function SortControl() {
  const store = useMailStore();
  // Each order names its successor, so a press steps to the next one without any list of orders
  // here. The label tells the present order, not the coming one.
  const { label, next } = SORT_ORDERS[useMail((state) => state.sortOrder)];
  return (
    <ManagementAction label={`排序：${label}`} onClick={() => store.setState({ sortOrder: next })}>
      <ArrowUpDown size={16} />
    </ManagementAction>
  );
}

/**
 * Comes in two looks with one behaviour: a text button for the phone's bar and an icon button for
 * the toolbar. The shared props keep both disabled under the same conditions.
 */
export function MarkAllRead({ asText }: { asText?: boolean }) {
  const store = useMailStore();
  const isRunning = useMail((state) => state.isMarkingAll);
  // every() is true for an empty array, so the button is also disabled when no mails are loaded.
  const isAllRead = useMail((state) => state.mails.every((mail) => mail.is_read));
  // The store's function is handed over without a wrapper. It therefore has to work when called
  // apart from the store object, and may receive the click event as an argument.
  const props = { disabled: isRunning || isAllRead, onClick: store.markAllLoadedRead };
  return asText ? (
    <Button {...props} kind="quiet" size="sm">
      {isRunning ? "处理中" : "全已读"}
    </Button>
  ) : (
    <ManagementAction {...props} label="全已读" title={isRunning ? "正在标记已读" : "将当前列表全部标为已读"}>
      {isRunning ? <Spinner size={16} /> : <CheckCheck size={16} />}
    </ManagementAction>
  );
}

export function SelectAll() {
  const store = useMailStore();
  // Gives the box three states. With five mails loaded and none ticked it is empty, with two
  // ticked it shows the mixed mark, and with all ticked it is checked.
  const isAll = useMail(isAllSelected);
  const isSome = useMail((state) => state.selection.size > 0);
  // Locked during a bulk action, so that the box cannot change the selection while mails are being
  // worked on, and when there is nothing to select.
  const isDisabled = useMail((state) => state.isBulkRunning || state.mails.length === 0);
  return (
    <Checkbox
      aria-label="选择当前列表全部邮件"
      title="选择当前列表全部邮件"
      checked={isAll}
      indeterminate={isSome && !isAll}
      disabled={isDisabled}
      onChange={store.toggleSelectAll}
      className="mail-assistant-select-all size-8 shrink-0 justify-center"
    />
  );
}

/**
 * With "as const" the actions keep their literal types, such as "read", instead of widening to
 * string, so the call to runBulkAction can be checked against the actions it accepts.
 */
const BULK_BUTTONS = [
  { action: "read", label: "标为已读", icon: MailOpen },
  { action: "unread", label: "标为未读", icon: Mail },
  { action: "star", label: "添加星标", icon: Star },
  { action: "delete", label: "删除", icon: Trash2 },
] as const;

export function BulkActions() {
  const store = useMailStore();
  const count = useMail((state) => state.selection.size);
  // Disables clearing as well as the actions, so from here the selection stays as it is until the
  // running action ends.
  const isRunning = useMail((state) => state.isBulkRunning);
  return (
    <>
      <span role="status" className="mr-auto whitespace-nowrap text-sm tabular-nums">
        已选 {count}
      </span>
      {BULK_BUTTONS.map(({ action, label, icon: Icon }) => (
        <ManagementAction
          key={action}
          label={label}
          disabled={isRunning}
          className={action === "delete" ? "danger text-danger!" : undefined}
          onClick={() => store.runBulkAction(action)}
        >
          <Icon size={16} />
        </ManagementAction>
      ))}
      <ManagementAction label="取消选择" disabled={isRunning} onClick={store.clearSelection}>
        <X size={16} />
      </ManagementAction>
    </>
  );
}
