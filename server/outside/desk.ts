import { timingSafeEqual } from "node:crypto";
import type { StandIn } from "common/stand-ins";
import type { Backend } from "../core/backend";
import { createSecrets } from "../core/secrets";
import { createSessions } from "../core/sessions";
import { defineTable } from "../core/tables";

export interface DeskField {
  name: string;
  label: string;
  type?: "text" | "textarea" | "date" | "datetime-local" | "checkbox";
  /** A checkbox is ticked by any text, and sends "on" or nothing. */
  value?: string;
}

export interface DeskForm {
  fields?: DeskField[];
  /** Sent along unseen, such as the id of the record that the form is about. */
  hidden?: Record<string, string | number>;
  /** Each sends the form to one of the section's `actions`. Enter presses the first. */
  buttons: { action: string; label: string; isPrimary?: boolean }[];
}

/** All texts are shown as they are: none is read as HTML. */
export interface DeskBlock {
  title: string;
  lines?: string[];
  /** Something to copy. */
  code?: string;
  forms?: DeskForm[];
}

/** What one stand-in shows at the desk, and what a person can do there in the service's place. */
export interface DeskSection {
  /** The key of the service in the connector hub. */
  service: string;
  label: string;
  /** Changes nothing. The switch that lets the service fail (`createOutages`) is added by the desk. */
  blocks(backend: Backend, user: number): DeskBlock[];
  /** Each gives the line that says what happened, or throws a `Refusal`. */
  actions: Record<
    string,
    (backend: Backend, user: number, form: Record<string, string>) => string | Promise<string>
  >;
}

export const DESK_SECTIONS = defineTable<DeskSection>();

export const DESK_PATH = "/desk";
const TICKET_LIVES_MS = 12 * 3_600_000;

/**
 * Covers the sign-ins that were open when the ticket was given, so it ends with any of them: an address that stays in a
 * browser's history must not write into the account after a sign-out or a new password.
 */
function signatureOf(backend: Backend, user: number, newestSignIn: number, expiry: number) {
  const signIns = createSessions(backend)
    .openIds(user)
    .filter((id) => id <= newestSignIn);
  return createSecrets(backend).sign(`desk ${user} ${signIns} ${expiry}`);
}

export const deskPath = (service: string, ticket: string) =>
  `${DESK_PATH}/${service}?${new URLSearchParams({ ticket })}`;

/** A path of the backend. It carries a ticket for this user, since a new tab may have no token. */
export function deskAddress(backend: Backend, user: number, service: string): string {
  const newestSignIn = createSessions(backend).openIds(user).at(-1) ?? 0;
  const expiry = backend.clock.now().getTime() + TICKET_LIVES_MS;
  const signature = signatureOf(backend, user, newestSignIn, expiry);
  return deskPath(service, [user, newestSignIn, expiry, signature].join("."));
}

/** For the status answer of a service that a stand-in plays. */
export const standInFields = (backend: Backend, user: number, service: string): StandIn => ({
  stand_in: true,
  desk_url: deskAddress(backend, user, service),
});

/** The user whom a ticket was given to, while it holds. */
export function holderOf(backend: Backend, ticket: string): number | undefined {
  const [, user, newestSignIn, expiry, signature] = /^(\d+)\.(\d+)\.(\d+)\.([\da-f]{64})$/.exec(ticket) ?? [];
  if (!signature || Number(expiry) <= backend.clock.now().getTime()) return undefined;
  if (!createSessions(backend).isOpen(Number(user), Number(newestSignIn))) return undefined;
  const expected = signatureOf(backend, Number(user), Number(newestSignIn), Number(expiry));
  return timingSafeEqual(Buffer.from(signature), Buffer.from(expected)) ? Number(user) : undefined;
}
