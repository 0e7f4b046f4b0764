/*
 * Answers the administration's figures and its list of recent events. Both are worked out from the
 * stored data at each request, and nothing is kept between requests.
 */
import type { AdminAuditEntry, AdminStats } from "common/admin";
import { plusDays, toLocalDateText } from "common/days";
import { Hono } from "hono";
import { z } from "zod";
import { createAccounts } from "../accounts";
import { newestAuditEvents } from "../core/audit";
import type { Backend } from "../core/backend";
import { checkInput, type SignedIn } from "../core/http";
import { countTotals } from "./totals";

const GROWTH_DAYS = 7;

/**
 * Query values arrive as text, so "50" becomes 50. Without a limit it is 30; 0 and 201 are
 * refused.
 */
const auditQuery = z.object({ limit: z.coerce.number().int().min(1).max(200).default(30) });

export function dashboard(backend: Backend) {
  const accounts = createAccounts(backend);

  function stats(): AdminStats {
    const today = toLocalDateText(backend.clock.now());
    // Both sides become local dates before they are compared, so a registration counts for the
    // local day and not the UTC one.
    const registrations = accounts.list().map(({ created_at }) => toLocalDateText(new Date(created_at)));
    const newOn = (date: string) => registrations.filter((day) => day === date).length;
    // Index 0 gives -6 and index 6 gives 0: from six days ago up to today, oldest first.
    const days = Array.from({ length: GROWTH_DAYS }, (_, index) => plusDays(today, index + 1 - GROWTH_DAYS));
    return {
      ...countTotals(backend),
      total_users: registrations.length,
      today_new_users: newOn(today),
      user_growth: days.map((date) => ({ date, count: newOn(date) })),
    };
  }

  const audit = (limit: number): AdminAuditEntry[] =>
    newestAuditEvents(backend, limit).map(({ id, source, action, actor, details = {}, created_at }) => {
      // An event can outlast its actor's account; its names are then empty and the entry stays.
      const { display_name: actor_display_name = "", username: actor_username = "" } =
        accounts.find(actor) ?? {};
      return { id, source, action, actor_display_name, actor_username, details, created_at };
    });

  return new Hono<SignedIn>()
    .get("/admin/stats", (context) => context.json(stats()))
    .get("/admin/audit", (context) => context.json(audit(checkInput(auditQuery, context.req.query()).limit)));
}
