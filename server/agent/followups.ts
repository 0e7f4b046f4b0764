import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { defineKind } from "../core/kinds";

/** Something that the assistant promised to come back to. */
interface StoredFollowup extends Stored {
  title: string;
  note: string;
  due_at: string;
  completed_at: string | null;
  /** Who claimed it shows it; until then nobody else gets it, nor the same page again. */
  claimed_until: string | null;
}
const FOLLOWUP = defineKind<StoredFollowup>("ai_followup");

const CLAIM_MS = 10 * 60_000;

export function createFollowups({ data, clock }: Backend) {
  const followups = data.collection(FOLLOWUP);

  return {
    open: (user: number) => followups.list(user).filter(({ completed_at }) => !completed_at),

    add: (user: number, { title, note = "", due_at }: { title: string; note?: string; due_at: string }) =>
      followups.insert(user, { title, note, due_at, completed_at: null, claimed_until: null }),

    /** Those that fell due, the earliest first, each at most once in ten minutes. */
    claimDue(user: number) {
      const now = clock.now().toISOString();
      const claimed_until = new Date(clock.now().getTime() + CLAIM_MS).toISOString();
      const due = followups
        .list(user)
        .filter((each) => !each.completed_at && each.due_at <= now && (each.claimed_until ?? "") <= now)
        .sort((a, b) => (a.due_at < b.due_at ? -1 : 1));
      return data.transaction(() => due.map(({ id }) => followups.update(user, id, { claimed_until })));
    },

    /** False when there is no such follow-up. */
    complete(user: number, id: number) {
      const followup = followups.get(user, id);
      if (followup && !followup.completed_at)
        followups.update(user, id, { completed_at: clock.now().toISOString() });
      return followup !== undefined;
    },
  };
}
