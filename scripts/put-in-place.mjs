import { mkdir, readdir, rename, rm } from "node:fs/promises";
import { dirname, join, relative } from "node:path";
import { setTimeout } from "node:timers/promises";

async function filesIn(folder) {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  return entries.filter((entry) => entry.isFile()).map(({ parentPath, name }) => join(parentPath, name));
}

/** Windows refuses while somebody has the file open, such as a virus scanner. */
async function move(from, to, tries = 50) {
  try {
    await rename(from, to);
  } catch (error) {
    if (tries === 1) throw error;
    await setTimeout(100);
    await move(from, to, tries - 1);
  }
}

/**
 * Moves a finished build from a folder within `place` to `place` itself, and removes what an earlier one left there.
 * Whoever reads meanwhile gets each file whole, and no page before its scripts.
 */
export async function putInPlace(built, place) {
  const isPage = (file) => Number(file.endsWith(".html"));
  const files = (await filesIn(built)).sort((a, b) => isPage(a) - isPage(b));
  const placed = new Set();
  for (const file of files) {
    const target = join(place, relative(built, file));
    await mkdir(dirname(target), { recursive: true });
    await move(file, target);
    placed.add(target);
  }
  await rm(built, { recursive: true });
  for (const file of await filesIn(place)) if (!placed.has(file)) await rm(file);
}
