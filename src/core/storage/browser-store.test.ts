/*
 * Puts a fake storage behind the global name and then calls `localStore`, which works because the
 * store looks the global up at each use, not once at import. The cases cover damaged values, a
 * refused write and a global whose mere reading throws.
 */
import { isRecord } from "common/json";
import { afterEach, expect, test, vi } from "vitest";
import { memoryStorage } from "../testing";
import { localStore } from "./browser-store";

afterEach(() => {
  vi.unstubAllGlobals();
});

const refuse = () => {
  throw new DOMException("refused");
};

test("damaged JSON and JSON of another shape read as nothing", () => {
  vi.stubGlobal("localStorage", memoryStorage({ cut: '{"a":', list: "[1]" }));
  expect(localStore.writeJson("whole", { a: 1 })).toBe(true);
  const values = ["whole", "cut", "list", "missing"].map((key) => localStore.readJson(key, isRecord));
  expect(values).toEqual([{ a: 1 }, null, null, null]);
});

test("a full storage says so, keeps what it held and still lets it go", () => {
  vi.stubGlobal("localStorage", { ...memoryStorage({ draft: "旧" }), setItem: refuse });
  expect(localStore.write("draft", "新")).toBe(false);
  expect(localStore.read("draft")).toBe("旧");
  // Null goes to `removeItem`, which still works here, so this succeeds although `setItem` throws.
  expect(localStore.writeJson("draft", null)).toBe(true);
  expect(localStore.read("draft")).toBeNull();
});

test("a storage that the browser forbids is empty and takes nothing", () => {
  vi.stubGlobal("localStorage", null);
  // `configurable` lets the cleanup after the test replace this getter.
  Object.defineProperty(globalThis, "localStorage", { get: refuse, configurable: true });
  expect([localStore.read("a"), localStore.keys(""), localStore.write("a", "b")]).toEqual([null, [], false]);
});
