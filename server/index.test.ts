import { expect, test } from "vitest";
import { Backend } from "../tests/support/backend";
import { register } from "../tests/support/test";

test("a killed backend still has every change that it answered", async () => {
  const backend = new Backend();
  try {
    await backend.start();
    const account = await register(backend);
    const answered: string[] = [];
    const writes = Array.from({ length: 400 }, async (_, index) => {
      await backend.call(account, "/settings", { [`key${index}`]: "值" }, "PUT");
      answered.push(`key${index}`);
      if (answered.length === 150) await backend.stop("SIGKILL");
    });
    await Promise.allSettled(writes);
    expect(answered.length).toBeLessThan(400);

    await backend.start();
    const kept = await backend.call<Record<string, string>>(account, "/settings");
    expect(answered.filter((key) => kept[key] !== "值")).toEqual([]);
  } finally {
    await backend.remove();
  }
});
