import { type MailAssistantView, quickFolderOf } from "./views";

export const ASSISTANT_PATH = "/mail/assistant";
export const detailPath = (id: number) => `/mail/email/${id}`;

/** What decides which mails are listed. A filter that is off is empty or null. */
export interface MailFilters {
  view: MailAssistantView;
  account: string;
  category: string;
  search: string;
  aggregateId: number | null;
}

export const readId = (text?: string | null) => Number(/^\d+/.exec(text ?? "")?.[0]) || null;

export function readFilters(query: URLSearchParams): MailFilters {
  const view = query.get("view");
  return {
    view: view === "today" ? view : (quickFolderOf(view)?.key ?? "all"),
    account: query.get("account") ?? "",
    category: query.get("category") ?? "",
    search: query.get("search")?.trim() ?? "",
    aggregateId: readId(query.get("aggregate")),
  };
}

export type AddressChange = Partial<
  Record<"view" | "account" | "category" | "search" | "email" | "aggregate", string | number | null>
>;

/** A key at its default is left out: empty, or for the three choices "all". */
export function changedQuery(query: URLSearchParams, change: AddressChange) {
  const changed = new URLSearchParams(query);
  for (const [key, value] of Object.entries(change)) {
    if (!value || (value === "all" && key !== "search")) changed.delete(key);
    else changed.set(key, String(value));
  }
  return changed;
}

/** The list shows the aggregate rules in place of mail. */
export const isOverview = ({ view, aggregateId }: MailFilters) => view === "aggregate" && !aggregateId;
