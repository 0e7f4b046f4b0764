export interface Sealed {
  nonce: Uint8Array<ArrayBuffer>;
  bytes: ArrayBuffer;
}

/** `key` is 32 bytes as hexadecimal text. */
function importKey(key: string) {
  const bytes = Uint8Array.from(key.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16));
  return crypto.subtle.importKey("raw", bytes, "AES-GCM", false, ["encrypt", "decrypt"]);
}

/** Makes a record unreadable without the key. */
export async function seal(record: object, key: string): Promise<Sealed> {
  const nonce = crypto.getRandomValues(new Uint8Array(12));
  const text = new TextEncoder().encode(JSON.stringify(record));
  return {
    nonce,
    bytes: await crypto.subtle.encrypt({ name: "AES-GCM", iv: nonce }, await importKey(key), text),
  };
}

/** Rejects for what another key has sealed. */
export async function unseal<Result>({ nonce, bytes }: Sealed, key: string): Promise<Result> {
  const text = await crypto.subtle.decrypt({ name: "AES-GCM", iv: nonce }, await importKey(key), bytes);
  return JSON.parse(new TextDecoder().decode(text));
}
