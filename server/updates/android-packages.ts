/*
 * Keeps the app's packages as plain files in one folder and works out everything about a release
 * from them when asked. `list` reads the folder and takes version and channel from each file name;
 * `find` and `newest` both build on it, so a file whose name does not fit can be neither fetched
 * nor offered. The only state in memory is the map of hashes, which lasts as long as the object
 * that `createAndroidPackages` returns.
 */
import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { mkdir, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import {
  ANDROID_PACKAGES,
  type AndroidChannel,
  type AndroidRelease,
  versionCodeOf,
} from "common/android-release";
import { format } from "date-fns";
import type { Backend } from "../core/backend";

/** "quorvane-13.28.1.apk", or "quorvane-13.28.1-staging.apk" for testers. */
const PACKAGE_NAME = /^[\w.-]*?(\d+\.\d+\.\d+)(-staging)?\.apk$/;

const notesOf = (path: string) => path.replace(/apk$/, "txt");

async function sha256(path: string) {
  const hash = createHash("sha256");
  await pipeline(createReadStream(path), hash);
  return hash.digest("hex");
}

/**
 * The published packages of the Android app: the files in the folder "android" of the data folder. Their names say
 * what they are; a text file of the same name holds the release notes.
 */
export function createAndroidPackages({ folder }: Backend) {
  const shelf = join(folder, "android");
  const hashes = new Map<string, Promise<string>>();

  function hashOf(path: string, size: number, changed: number) {
    // Size and time of change belong to the key, so a package replaced under the same name is
    // hashed anew. The map holds promises, so calls that come together share one reading of the
    // file.
    const key = `${path} ${size} ${changed}`;
    const hash = hashes.get(key) ?? sha256(path);
    hashes.set(key, hash);
    return hash;
  }

  async function list() {
    // Before the first package is published there is no folder, which counts as an empty shelf.
    const names = await readdir(shelf).catch(() => []);
    return names.flatMap((name) => {
      const [, version, staging] = PACKAGE_NAME.exec(name) ?? [];
      const versionCode = versionCodeOf(version);
      if (!version || !versionCode) return [];
      const channel: AndroidChannel = staging ? "staging" : "stable";
      return [{ name, path: join(shelf, name), channel, version, versionCode }];
    });
  }

  return {
    async publish(name: string, content: string, notes: string) {
      await mkdir(shelf, { recursive: true });
      // The notes go first: `list` sees only the package, so they are in place once it can be
      // offered.
      await writeFile(notesOf(join(shelf, name)), notes);
      await writeFile(join(shelf, name), content);
    },

    withdrawAll: () => rm(shelf, { recursive: true, force: true }),

    async find(name: string) {
      // The name is compared with the listed ones and never joined to a path, so "../records.db"
      // finds nothing.
      const found = (await list()).find((one) => one.name === name);
      return found && { path: found.path, size: (await stat(found.path)).size };
    },

    async newest(channel: string): Promise<AndroidRelease | undefined> {
      const packages = (await list()).filter((one) => one.channel === channel);
      // Compared as numbers, 13.29.0 stands above 13.9.0; as text it would stand below.
      const found = packages.sort((first, second) => second.versionCode - first.versionCode)[0];
      if (!found) return undefined;
      const { name, path, version, versionCode } = found;
      const { size, mtime, mtimeMs } = await stat(path);
      return {
        version,
        versionCode,
        packageName: ANDROID_PACKAGES[found.channel],
        size,
        sha256: await hashOf(path, size, mtimeMs),
        url: `/download/${name}`,
        notes: (await readFile(notesOf(path), "utf8").catch(() => "")).trim(),
        date: format(mtime, "yyyy-MM-dd"),
      };
    },
  };
}
