import { parseUrl } from "./parseUrl";

const OWN_NETWORK =
  /^(0|10|127|169\.254|172\.(1[6-9]|2\d|3[01])|192\.168)\.|^\[(::|f[cde])|^[^.[]+$|\.(local|localhost|lan|internal|arpa)$/;

/** Undefined for an address that nobody outside one's own machine or network can open. */
export function publicOrigin(text: string | undefined) {
  const address = parseUrl(text);
  const isPublic = address && /^https?:$/.test(address.protocol) && !OWN_NETWORK.test(address.hostname);
  return isPublic ? address.origin : undefined;
}
