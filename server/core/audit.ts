import type { AdminAuditEntry } from "common/admin";
import type { Backend } from "./backend";
import type { Bulky } from "./bulky";
import { EVERYONE } from "./data";
import { defineBulkyKind } from "./kinds";

/** Who did what, for the administrators. Never any content: only names of accounts and counts. */
interface AuditEvent extends Pick<AdminAuditEntry, "source" | "action"> {
  actor: number;
  details?: AdminAuditEntry["details"];
}

type StoredEvent = AuditEvent & Bulky & { created_at: string };

const AUDIT = defineBulkyKind<StoredEvent>("audit");
const ONE_LOG = 0;

/** It belongs to everyone, and so outlives the actor's account. */
export function recordAudit({ data, clock }: Backend, event: AuditEvent) {
  data.bulky(AUDIT).append(EVERYONE, ONE_LOG, { ...event, created_at: clock.now().toISOString() });
}

export const newestAuditEvents = ({ data }: Backend, limit: number) =>
  data.bulky(AUDIT).page(EVERYONE, ONE_LOG, { limit, newestFirst: true });
