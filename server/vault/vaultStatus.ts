import { parseUrl } from "common/parseUrl";
import type { VaultStatus } from "common/vault";
import { Refusal } from "../core/http";
import { fetchTrusted } from "../core/outbound";

const ANSWER_MS = 3000;

async function answers(address: URL) {
  try {
    const response = await fetchTrusted(address, { signal: AbortSignal.timeout(ANSWER_MS) });
    await response.body?.cancel();
    // A proxy answers with a 5xx for a vault that is down.
    return response.status < 500;
  } catch {
    return false;
  }
}

/** `ownAddresses` are those at which the asking client reached us. */
export async function vaultStatus(ownAddresses: (string | undefined)[]): Promise<VaultStatus> {
  const { VAULT_URL, VAULT_REGISTRATION: mode, PUBLIC_URL } = process.env;
  if (!VAULT_URL) return { available: false, url: "", registrationMode: "closed" };
  const address = parseUrl(VAULT_URL);
  if (!address || !/^https?:$/.test(address.protocol)) {
    throw new Refusal(409, "VAULT_URL 必须是完整的 http 或 https 地址");
  }
  // The frame runs scripts as its origin: as ours it could read the user's token. A proxy hides the scheme.
  if ([...ownAddresses, PUBLIC_URL].some((own) => parseUrl(own)?.host === address.host)) {
    throw new Refusal(409, "密码库不能与本站同源，请在 VAULT_URL 中使用其他域名或端口");
  }
  return {
    available: await answers(address),
    url: address.href,
    registrationMode: mode === "direct" || mode === "email" ? mode : "closed",
  };
}
