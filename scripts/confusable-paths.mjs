import { readdirSync } from "node:fs";
import { join } from "node:path";

/** The endings that an import may leave out. */
const IMPLIED_ENDING = /\.(tsx?|jsx?|mts|mjs|json)$/;
const NOT_SOURCES = [".git", "node_modules", "dist", "data", "test-results", "playwright-report"];

/** Every file of the project, with "/" between its folders on every system. */
export function listFiles(root, below = "") {
  return readdirSync(join(root, below), { withFileTypes: true }).flatMap((entry) => {
    const path = below + entry.name;
    if (NOT_SOURCES.includes(path)) return [];
    return entry.isDirectory() ? listFiles(root, `${path}/`) : [path];
  });
}

const withFolders = (file) => file.split("/").map((_, depth, parts) => parts.slice(0, depth + 1).join("/"));

/** What an import may say to get this file. */
function importNames(file) {
  if (!IMPLIED_ENDING.test(file)) return [];
  const name = file.replace(IMPLIED_ENDING, "");
  return name.endsWith("/index") ? [name, name.slice(0, -"/index".length)] : [name];
}

function findClashes(paths, namesOf) {
  const taken = new Map();
  return [...new Set(paths)].flatMap((path) => {
    const names = namesOf(path).map((name) => name.toLowerCase());
    const rival = names.map((name) => taken.get(name)).find(Boolean);
    for (const name of names) taken.set(name, path);
    return rival ? [`${rival} and ${path}`] : [];
  });
}

/** The pairs of paths that macOS and Windows, or an import without an ending, would take for each other. */
export function findConfusablePaths(files) {
  const onDisk = findClashes(files.flatMap(withFolders), (path) => [path]);
  return [...new Set([...onDisk, ...findClashes(files, importNames)])];
}
