/*
 * Builds a JSON report on four connectors and copies it as text. The status calls run side by
 * side, each answer is cut down to chosen fields, and a call that fails is reported as unavailable
 * without costing the report the other three.
 */
import { api, fresh } from "@/core/api";
import { copyText } from "@/core/format";
import { RELEASE_NOTES } from "@/settings";

/**
 * The failure handler is then's second argument, so it covers the call itself and not an error
 * thrown inside pick.
 */
const summarise = <Answer>(call: Promise<Answer>, pick: (answer: Answer) => object) =>
  call.then(pick, () => ({ status: "unavailable" }));

/** Field by field, so that nothing which a server adds to an answer gets in. */
async function connectorDiagnostics() {
  // Names are matched to results by position, so a new call must stand at the same place in both
  // lists.
  const [feishu, wechat_collector, reading, mail] = await fresh(() =>
    Promise.all([
      summarise(api.feishu.cliStatus(), ({ configured, authorized, setup_pending, setup_error }) => ({
        configured,
        authorized,
        setup_pending: Boolean(setup_pending),
        setup_error: setup_error || null,
      })),
      summarise(api.wechatCollector.status(), ({ configured, binding, safe_mode, preferences }) => ({
        configured,
        bound: binding.bound,
        safe_mode,
        auto_compile: preferences.auto_compile,
      })),
      summarise(api.reading.connection(), ({ connected, status, last_sync_at, last_error }) => ({
        connected,
        status,
        last_sync_at,
        last_error,
      })),
      summarise(api.mail.getAccounts(), (accounts) => ({
        accounts: accounts.length,
        enabled: accounts.filter(({ is_active }) => is_active).length,
      })),
    ]),
  );
  return {
    generated_at: new Date().toISOString(),
    app_version: RELEASE_NOTES[0]?.version ?? "unknown",
    platform: navigator.userAgent,
    services: { feishu, wechat_collector, reading, mail },
    privacy: "No passwords, API keys, authorization codes, email content, notes, or user content included.",
  };
}

/**
 * copyText is handed a promise of the text and is called before the answers are in.
 */
export const copyConnectorDiagnostics = () =>
  copyText(connectorDiagnostics().then((summary) => JSON.stringify(summary, null, 2)));
