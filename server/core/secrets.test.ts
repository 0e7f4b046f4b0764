/*
 * Seals a text on one backend and tries to open it there and on a second one.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { startBackend } from "../testing";
import { createSecrets } from "./secrets";

function backendWithEmptyKeyFile() {
  const { backend, close } = startBackend();
  onTestFinished(close);
  // An empty file counts as no key, so each backend makes and stores its own.
  writeFileSync(join(backend.folder, "secret.key"), "");
  return backend;
}

test("what is sealed opens after a restart, and on no other server", () => {
  const [here, elsewhere] = [backendWithEmptyKeyFile(), backendWithEmptyKeyFile()];
  const sealed = createSecrets(here).seal("密钥");
  // New secrets read the key from the file again, as after a restart.
  expect([here, elsewhere].map((backend) => createSecrets(backend).unseal(sealed))).toEqual([
    "密钥",
    undefined,
  ]);
});
