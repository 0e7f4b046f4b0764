/*
 * Checks the trimming of settings and the advice for a database library that won't load, with
 * made-up failures.
 */
import { expect, test } from "vitest";
import { adviceForLibrary, trimSettings } from "./windows.mjs";

test("settings lose the blank that the command prompt leaves, but none that stored data hangs on", () => {
  const env = {
    host: "0.0.0.0 ",
    AI_MODEL: "qwen3 ",
    TZ: "Asia/Shanghai",
    DATA_DIR: "D:\\q ",
    Path: "C:\\ ",
  };
  trimSettings(env);
  // The spread copies values that are already trimmed, so only those written out here are really
  // checked.
  expect(env).toEqual({ ...env, host: "0.0.0.0", AI_MODEL: "qwen3", DATA_DIR: "D:\\q ", Path: "C:\\ " });
});

test("a library that the system cannot load leads to the runtime, and any other failure is told as it is", async () => {
  const failure = (code: string) => () => Promise.reject(Object.assign(new Error("index.node"), { code }));
  expect(await adviceForLibrary(failure("ERR_DLOPEN_FAILED"))).toMatch(/index\.node\n.*Visual C\+\+ runtime/);
  await expect(adviceForLibrary(failure("MODULE_NOT_FOUND"))).rejects.toThrow("index.node");
  // Without an argument the real library is loaded, so it has to work on this system.
  expect(await adviceForLibrary()).toBeUndefined();
});
