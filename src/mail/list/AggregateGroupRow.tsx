/*
 * Draws the mails gathered by one rule as a single list entry: a head with the rule's name, counts
 * and match text, and the member mails below it while the group is open. Whether it is open,
 * whether a fetch runs and what was fetched are all read from the store under the rule's id. A
 * press on the head asks the store to toggle the group, and the row redraws as those entries
 * change.
 */
import type { EmailRow, MailAggregateRule } from "common/mail";
import { ChevronRight, Layers, Trash2 } from "lucide-react";
import { Badge, classes, IconButton, Spinner } from "@/core/ui";
import { MATCH_LABELS } from "../rules/aggregates";
import { sortMails } from "../rules/sorting";
import { useMail, useMailStore } from "../state/MailProvider";
import { MailRow } from "./MailRow";

interface AggregateGroupRowProps {
  /**
   * Both badges take their numbers from the rule, not from the rows below, so a rule may say 40
   * while fewer mails are at hand to be listed.
   */
  rule: MailAggregateRule;
  /** Those of the loaded mails that match. More have come since the others were fetched. */
  mails: readonly EmailRow[];
  isComfortable: boolean;
}

export function AggregateGroupRow({ rule, mails, isComfortable }: AggregateGroupRowProps) {
  const store = useMailStore();
  const isExpanded = useMail((state) => state.expandedGroups.has(rule.id));
  const isFetching = useMail((state) => state.fetchingGroups.has(rule.id));
  // Undefined as long as the store has no entry for this rule, which is why the merge below falls
  // back to an empty list.
  const fetched = useMail((state) => state.groupMails.get(rule.id));
  const order = useMail((state) => state.sortOrder);
  // A mail can be both among those passed in and among those fetched. With 1 and 2 passed in and 2
  // and 3 fetched, the members are 1, 2 and 3. Without this set mail 2 would appear twice, under
  // the same React key.
  const loaded = new Set(mails.map(({ id }) => id));
  // Sorted after the merge, because the fetched mails are simply appended and would otherwise
  // stand below the others whatever their place in the order.
  const members = sortMails([...mails, ...(fetched ?? []).filter(({ id }) => !loaded.has(id))], order);

  return (
    <li>
      <div className="group/head relative border-line border-b bg-indigo-500/5 transition-colors hover:bg-indigo-500/10">
        <button
          type="button"
          aria-expanded={isExpanded}
          onClick={() => store.toggleAggregateGroup(rule)}
          onContextMenu={(event) => {
            // Keeps the browser's own menu away. A right-click makes the same store call as the
            // trash button, which the styles hide for coarse pointers and in narrow windows.
            event.preventDefault();
            store.removeAggregateRule(rule);
          }}
          className="-outline-offset-2 flex w-full items-center gap-2.5 py-2.5 pr-3 pl-7 text-left max-md:pl-3"
        >
          <span
            className={classes(
              "flex shrink-0 items-center justify-center rounded-full bg-indigo-500/15 text-indigo-600 dark:text-indigo-300",
              isComfortable ? "size-9" : "size-8",
            )}
          >
            <Layers size={16} />
          </span>
          <span className="min-w-0 flex-1">
            <span className="flex items-center gap-1.5">
              <span className="truncate font-semibold">{rule.name}</span>
              <Badge>{rule.mail_count} 封</Badge>
            </span>
            <span className="block truncate text-muted text-xs">
              {MATCH_LABELS[rule.match_type].group} · {rule.match_value}
            </span>
          </span>
          {rule.unread_count > 0 && (
            <Badge tone="accent" solid>
              {rule.unread_count}
            </Badge>
          )}
          <ChevronRight
            size={16}
            className={classes(
              "ml-6 shrink-0 text-faint transition-transform max-md:ml-0",
              isExpanded && "rotate-90",
            )}
          />
        </button>
        <IconButton
          size="sm"
          label={`取消聚合：${rule.name}`}
          title="取消聚合"
          onClick={() => store.removeAggregateRule(rule)}
          className="-translate-y-1/2 absolute top-1/2 right-8 opacity-0 pointer-coarse:hidden focus-visible:opacity-100 group-hover/head:opacity-100 max-md:hidden"
        >
          <Trash2 size={14} />
        </IconButton>
      </div>
      {isExpanded && isFetching && (
        <p className="flex items-center justify-center gap-2 border-line border-b py-3 text-faint text-sm">
          <Spinner size={14} />
          正在展开聚合邮件
        </p>
      )}
      {isExpanded && !isFetching && (
        <ul aria-label={rule.name} className="ml-3 border-accent/40 border-l-2 bg-panel">
          {members.map((mail) => (
            <MailRow key={mail.id} mail={mail} isComfortable={isComfortable} />
          ))}
        </ul>
      )}
    </li>
  );
}
