/*
 * Puts a new build over an old one in a temporary folder, then checks that exactly the new files
 * are left, with their new contents.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { putInPlace } from "./put-in-place.mjs";

test("a finished build takes the place of the one before", async () => {
  const place = mkdtempSync(join(tmpdir(), "build-"));
  onTestFinished(() => rmSync(place, { recursive: true }));
  const write = (files: Record<string, string>) => {
    for (const [name, text] of Object.entries(files)) {
      mkdirSync(dirname(join(place, name)), { recursive: true });
      writeFileSync(join(place, name), text);
    }
  };
  write({ "index.html": "old", "assets/a.js": "", "assets/old.js": "old", "icons/old.svg": "old" });
  // The build lies within its own destination, as `putInPlace` expects. It covers a file to
  // overwrite, `a.js`, and one whose folder doesn't exist yet, `mail/b.js`.
  write({ ".building/index.html": "new", ".building/assets/a.js": "new", ".building/mail/b.js": "new" });

  await putInPlace(join(place, ".building"), place);
  // Folders are left out of the comparison: only files are removed, so `icons` stays behind empty.
  const files = readdirSync(place, { recursive: true, withFileTypes: true }).filter((entry) =>
    entry.isFile(),
  );
  const paths = files.map(({ parentPath, name }) => join(parentPath, name));
  expect(paths.sort()).toEqual(["assets/a.js", "index.html", "mail/b.js"].map((name) => join(place, name)));
  for (const path of paths) expect(readFileSync(path, "utf8")).toBe("new");
});
