/*
 * Signs the events of agent runs as a chain and reports whether stored runs and grants still match
 * their signatures. `createRunSignatures` gives the one formula, which `auditHealth` recomputes
 * for every signed event it reads and compares with what is stored. Runs, grants and a trial
 * signature each pass through `tally`, and the counts are added up into one status.
 */
import type { AgentRunChange } from "common/agent";
import type { HarnessAuditHealth } from "common/agent-runs";
import type { Backend } from "../core/backend";
import { createSecrets } from "../core/secrets";
import { createGrants } from "./connectors/grants";
import { EVENT, RUN, type StoredEvent, type StoredRun } from "./records";

/**
 * Bounds the work of a check: of 250 runs the newest 200 are verified, and the report gives both
 * numbers.
 */
const CHECKED_RUNS = 200;

/** Finished actions, questions, decisions and the end; not what is only under way. */
export const isSigned = ({ type }: AgentRunChange) =>
  !["run.started", "item.started", "item.updated"].includes(type);

/** Each signature covers the one before it, so that no event can be changed, taken out or moved unseen. */
export function createRunSignatures(backend: Backend) {
  const { sign } = createSecrets(backend);
  return {
    // User and run are part of the signed text, so an event copied into another run does not
    // verify there. Changing the order or the set of these parts makes signatures already stored
    // invalid.
    after: (before: string, user: number, run: number, event: Pick<StoredEvent, "change" | "createdAt">) =>
      sign(JSON.stringify(["run", before, user, run, event.createdAt, event.change])),
  };
}

interface Verdict {
  isValid: boolean;
  signed: number;
}

/** A record that cannot even be read counts as an error. */
function tally<T>(records: T[], verify: (record: T) => Verdict) {
  const counts = { checked: records.length, invalid: 0, errors: 0, signed: 0 };
  for (const record of records) {
    try {
      // When `verify` throws, the record adds to `errors` alone, neither to `invalid` nor to
      // `signed`, and the rest are still checked.
      const { isValid, signed } = verify(record);
      counts.signed += signed;
      if (!isValid) counts.invalid++;
    } catch {
      counts.errors++;
    }
  }
  return counts;
}

/** Verifies all grants and the newest runs, of all accounts. */
export function auditHealth(backend: Backend): HarnessAuditHealth {
  const runs = backend.data.collection(RUN);
  const events = backend.data.bulky(EVENT);
  const signatures = createRunSignatures(backend);
  const grants = createGrants(backend);

  function verifyRun({ user, run }: { user: number; run: StoredRun }): Verdict {
    // An event that ought to be signed stays in the list even without a signature. Erasing a
    // signature therefore fails the check instead of hiding the event.
    const signed = events.page(user, run.id).filter(({ change, signature }) => signature || isSigned(change));
    const isChained = signed.every(
      (event, place) =>
        event.signature === signatures.after(signed[place - 1]?.signature ?? "", user, run.id, event),
    );
    // The chain alone cannot show a missing end: with the third of three events gone, the first
    // two still verify, but the second's signature is not the one kept on the run.
    return {
      isValid: isChained && (signed.at(-1)?.signature ?? "") === run.signature,
      signed: signed.length,
    };
  }

  const allRuns = runs.owners().flatMap((user) => runs.list(user).map((run) => ({ user, run })));
  const ofRuns = tally(allRuns.sort((a, b) => b.run.id - a.run.id).slice(0, CHECKED_RUNS), verifyRun);
  const ofGrants = tally(grants.all(), ({ user, grant }) => ({
    isValid: grants.verifies(user, grant),
    signed: grant.changes.length,
  }));
  // Signs a trial text: a throw counts as an error and an empty result as invalid, so either way
  // the key is reported as unavailable and the status becomes "attention".
  const hasKey = tally([""], (text) => ({ isValid: Boolean(createSecrets(backend).sign(text)), signed: 0 }));
  const faults = [ofRuns, ofGrants, hasKey].reduce((sum, { invalid, errors }) => sum + invalid + errors, 0);

  return {
    status: faults === 0 ? "healthy" : "attention",
    checked_runs: ofRuns.checked,
    total_runs: allRuns.length,
    invalid_runs: ofRuns.invalid,
    verification_errors: ofRuns.errors,
    signed_events: ofRuns.signed,
    // No page makes schedules.
    checked_schedules: 0,
    total_schedules: 0,
    invalid_schedules: 0,
    schedule_verification_errors: 0,
    signed_schedule_events: 0,
    checked_extensions: ofGrants.checked,
    total_extensions: ofGrants.checked,
    invalid_extensions: ofGrants.invalid,
    extension_verification_errors: ofGrants.errors,
    signed_extension_events: ofGrants.signed,
    signing_key_available: hasKey.errors + hasKey.invalid === 0,
  };
}
