/*
 * Builds the heading of the mail list from the filters, with the names of rules and accounts
 * looked up in the loaded lists.
 */
import type { MailAccount, MailAggregateRule } from "common/mail";
import type { MailFilters } from "./address";
import { categoryOf } from "./categories";
import { accountLabel } from "./mail-texts";
import { quickFolderOf } from "./views";

interface Shown {
  filters: MailFilters;
  accounts: readonly MailAccount[];
  rules: readonly MailAggregateRule[];
}

export function listTitle({ filters, accounts, rules }: Shown) {
  const { view, account, category, aggregateId } = filters;
  if (view === "aggregate") {
    // No rule chosen, or one that is not in the list, gives the general title.
    const rule = rules.find(({ id }) => id === aggregateId);
    return rule ? `聚合 · ${rule.name}` : "聚合管理";
  }
  // A category wins over the view. The “today” view has no folder, so its part is undefined and
  // filled in below.
  const part = category ? (categoryOf(category)?.label ?? category) : quickFolderOf(view)?.label;
  if (!account) return part ?? "今日邮件";
  // The address holds the account as text, so the id is compared as text.
  const chosen = accounts.find(({ id }) => String(id) === account);
  const name = chosen ? accountLabel(chosen) : "邮箱";
  return view === "all" && !category ? name : `${name} · ${part ?? "收件箱"}`;
}
