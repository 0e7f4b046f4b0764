/*
 * Joins the connectors that the rooms define with the scopes that a user has granted. Definitions
 * come from the table and grants from `createGrants`, and both meet by the connector's id. `show`
 * and `choice` shape them for the client, `usableScopes` tells what may be used at the moment, and
 * `grant` stores a new choice.
 */
import type { AgentConnector } from "common/agent";
import type { HarnessConnectorReadiness, HarnessExtension } from "common/agent-runs";
import { AGENT_CONNECTORS, type Connector } from "../../agent-tools";
import type { Backend } from "../../core/backend";
import { notFound, Refusal } from "../../core/http";
import { createGrants } from "./grants";

/** The connectors of all rooms, with what a user has granted of them. */
export function createConnectors(backend: Backend) {
  const connectors = AGENT_CONNECTORS.rows(backend);
  const grants = createGrants(backend);

  function find(id: string): Connector {
    const connector = connectors.find((each) => each.id === id);
    if (!connector) throw notFound("连接器不存在");
    return connector;
  }

  function show(user: number, { id, label, scopes }: Connector): HarnessExtension {
    const granted_scopes = grants.of(user, id).scopes;
    const status = granted_scopes.length > 0 ? "enabled" : "disabled";
    return { id, kind: "connector", label, status, availability: "native_adapter", scopes, granted_scopes };
  }

  // `readiness` is called apart from its connector, so a connector's function must not rely on
  // `this`.
  function choice(user: number, { id, label, readiness }: Connector): AgentConnector {
    const { scopes, isValid } = grants.of(user, id);
    // A grant that fails to verify is reported before the service is asked at all. A user without
    // a grant counts as valid, with no scopes.
    const { state, message } = isValid
      ? readiness(backend, user)
      : { state: "invalid_grant", message: "授权记录需要重新确认，请保存一次当前范围。" };
    return { id, name: label, enabled: scopes.length > 0, readiness: state, message };
  }

  return {
    connectors,
    list: (user: number) => connectors.map((connector) => show(user, connector)),
    readiness: (user: number): HarnessConnectorReadiness[] =>
      connectors.map(({ id, readiness }) => ({ extension_id: id, ...readiness(backend, user) })),
    /** As the composer offers them. */
    choices: (user: number) => connectors.map((connector) => choice(user, connector)),
    /** None unless the connector is ready and its grant verifies. */
    usableScopes(user: number, id: string) {
      const connector = find(id);
      if (choice(user, connector).readiness !== "ready") return [];
      // A connector without `openScopes` leaves all its scopes open. With "a" and "b" granted and
      // only "b" open, the result is "b".
      const open = connector.openScopes?.(backend, user) ?? connector.scopes;
      return grants.of(user, id).scopes.filter((scope) => open.includes(scope));
    },
    // Goes through `find` so that an unknown id gives a 404; a missing grant by itself would count
    // as valid.
    isValid: (user: number, id: string) => grants.of(user, find(id).id).isValid,
    grant(user: number, id: string, { enabled, scopes }: { enabled: boolean; scopes: string[] }) {
      const connector = find(id);
      // Filtering the connector's own list drops foreign names and duplicates: "mail.send" and
      // "web.read" sent to a connector that has only "web.read" leave "web.read".
      const own = enabled ? connector.scopes.filter((scope) => scopes.includes(scope)) : [];
      // Switching off may store an empty list, switching on may not, since no scopes is what marks
      // a connector as disabled.
      if (enabled && own.length === 0) throw new Refusal(400, "请至少选择一项权限范围");
      grants.save(user, id, own);
      return show(user, connector);
    },
  };
}
