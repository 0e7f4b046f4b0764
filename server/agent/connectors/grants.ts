import type { Backend } from "../../core/backend";
import type { Stored } from "../../core/data";
import { defineKind } from "../../core/kinds";
import { createSecrets } from "../../core/secrets";

interface Change {
  /** None when the connector was switched off. */
  scopes: string[];
  at: string;
  /** The one that the grant got by this change: a list of changes that was cut short ends at another. */
  revision: number;
  signature: string;
}

interface StoredGrant extends Stored {
  connector: string;
  /** Oldest first. The last one holds. */
  changes: Change[];
}
const GRANT = defineKind<StoredGrant>("agent_connector_grant");

/** Which scopes of a connector a user has given to the agent. */
export function createGrants(backend: Backend) {
  const grants = backend.data.collection(GRANT);
  const { sign } = createSecrets(backend);

  const signatureOf = (user: number, connector: string, change: Omit<Change, "signature">, before?: Change) =>
    sign(
      JSON.stringify([
        "grant",
        before?.signature,
        user,
        connector,
        change.scopes,
        change.at,
        change.revision,
      ]),
    );

  const verifies = (user: number, { connector, changes, revision }: StoredGrant) =>
    changes.at(-1)?.revision === revision &&
    changes.every(
      (change, place) => change.signature === signatureOf(user, connector, change, changes[place - 1]),
    );

  const locate = (user: number, id: string) => grants.list(user).find(({ connector }) => connector === id);

  return {
    verifies,
    all: () => grants.owners().flatMap((user) => grants.list(user).map((grant) => ({ user, grant }))),
    of(user: number, connector: string) {
      const grant = locate(user, connector);
      return { scopes: grant?.changes.at(-1)?.scopes ?? [], isValid: !grant || verifies(user, grant) };
    },
    /** Saving again is how the user mends a grant that no longer verifies: its chain begins anew. */
    save(user: number, connector: string, scopes: string[]) {
      const grant = locate(user, connector);
      const earlier = grant && verifies(user, grant) ? grant.changes : [];
      const change = { scopes, at: backend.clock.now().toISOString(), revision: (grant?.revision ?? 0) + 1 };
      const changes = [
        ...earlier,
        { ...change, signature: signatureOf(user, connector, change, earlier.at(-1)) },
      ];
      if (grant) grants.update(user, grant.id, { changes });
      else grants.insert(user, { connector, changes });
    },
  };
}
