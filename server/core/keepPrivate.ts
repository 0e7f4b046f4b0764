import { chmodSync, statSync } from "node:fs";

/** Leaves a folder or file to its owner alone, also one that an earlier version made. */
export function keepPrivate(path: string) {
  const found = statSync(path, { throwIfNoEntry: false });
  if (!found) return;
  try {
    chmodSync(path, found.isDirectory() ? 0o700 : 0o600);
  } catch {
    // A mounted volume may belong to another user or know no modes; that must not keep the server from starting.
    console.warn(`Other users of this machine may be able to read ${path}: its mode could not be changed.`);
  }
}
