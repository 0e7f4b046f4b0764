import { existsSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";
import { expect, test } from "vitest";

const SOURCE = resolve(import.meta.dirname, "..");
const IMPORTS = /\b(?:import|export)(?! type)\b[^;"']*?"([^"]+)"/g;

/** All modules that a page brings with it, but for those of packages and of `common`, which draw nothing. */
function modulesOf(entry: string) {
  const found = new Set([entry]);
  for (const module of found) {
    for (const [, name = ""] of readFileSync(module, "utf8").matchAll(IMPORTS)) {
      const path = name.startsWith("@/") ? join(SOURCE, name.slice(2)) : join(dirname(module), name);
      const file = [".tsx", ".ts", "/index.ts"].map((end) => path + end).find(existsSync);
      if (file) found.add(file);
    }
  }
  return [...found];
}

test("the styles are made for every piece that the client takes from the workspace", () => {
  const styles = readFileSync(join(import.meta.dirname, "index.css"), "utf8");
  const sources = [...styles.matchAll(/@source "(.+)"/g)].map(([, path = ""]) => path);
  const pieces = modulesOf(join(import.meta.dirname, "main.tsx"))
    .filter((file) => !file.startsWith(import.meta.dirname))
    .map((file) => relative(import.meta.dirname, file).replaceAll("\\", "/"))
    // Most modules without elements of React draw nothing.
    .filter((path) => path.endsWith(".tsx") || sources.includes(path));
  expect(sources.sort()).toEqual(pieces.sort());
});
