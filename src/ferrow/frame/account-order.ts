import { parseTextList } from "common/json";
import type { MailConnection } from "common/webmail";
import { useMemo, useState } from "react";
import { localStore } from "@/core/storage";

const MOST_READ = 500;

export const parseOrder = (stored: string | null) => parseTextList(stored).slice(0, MOST_READ);

/** Accounts that the order does not know come last, as the server lists them. */
export function inOrder(accounts: MailConnection[], order: string[]) {
  const place = ({ id }: MailConnection) => (order.includes(id) ? order.indexOf(id) : order.length);
  return accounts.toSorted((one, other) => place(one) - place(other));
}

/** Undefined where there is nowhere to go. */
export function orderAfterMove(accounts: MailConnection[], id: string, step: 1 | -1) {
  const ids = accounts.map((account) => account.id);
  const from = ids.indexOf(id);
  const neighbour = ids[from + step];
  return from < 0 || !neighbour ? undefined : ids.with(from, neighbour).with(from + step, id);
}

/** The user's own order of the accounts, which only this browser knows. */
export function useAccountOrder(accounts: MailConnection[], userId: string) {
  const key = `mail-account-order:${userId}`;
  const [moved, setMoved] = useState<{ key: string; order: string[] }>();

  return useMemo(() => {
    const ordered = inOrder(accounts, moved?.key === key ? moved.order : parseOrder(localStore.read(key)));
    function moveAccount(id: string, step: 1 | -1) {
      const order = orderAfterMove(ordered, id, step);
      if (!order) return;
      setMoved({ key, order });
      localStore.write(key, JSON.stringify(order));
    }
    return { ordered, moveAccount };
  }, [accounts, key, moved]);
}
