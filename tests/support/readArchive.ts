import { spawnSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { crc32, inflateRawSync } from "node:zlib";
import { expect } from "@playwright/test";

const END_OF_DIRECTORY = Buffer.from("PK\x05\x06", "latin1");
const NAME_IS_UTF8 = 0x800;

/**
 * The files of a ZIP, read without the library that wrote it.
 * On a machine that has `unzip`, that must put the same files into `folder`.
 */
export function readArchive(path: string, folder: string) {
  const zip = readFileSync(path);
  const end = zip.lastIndexOf(END_OF_DIRECTORY);
  const files: Record<string, Buffer> = {};
  let entry = zip.readUInt32LE(end + 16);
  for (let left = zip.readUInt16LE(end + 10); left > 0; left--) {
    const nameEnd = entry + 46 + zip.readUInt16LE(entry + 28);
    const encoding = zip.readUInt16LE(entry + 8) & NAME_IS_UTF8 ? "utf8" : "latin1";
    const name = zip.toString(encoding, entry + 46, nameEnd);
    const header = zip.readUInt32LE(entry + 42);
    const start = header + 30 + zip.readUInt16LE(header + 26) + zip.readUInt16LE(header + 28);
    const stored = zip.subarray(start, start + zip.readUInt32LE(entry + 20));
    const bytes = zip.readUInt16LE(entry + 10) === 0 ? stored : inflateRawSync(stored);
    expect(crc32(bytes), `checksum of ${name}`).toBe(zip.readUInt32LE(entry + 16));
    if (!name.endsWith("/")) files[name] = bytes;
    entry = nameEnd + zip.readUInt16LE(entry + 30) + zip.readUInt16LE(entry + 32);
  }

  const unzip = spawnSync("unzip", [path, "-d", folder], { env: { ...process.env, LC_ALL: "C.UTF-8" } });
  if (unzip.error) return files;
  expect(unzip.status, String(unzip.stderr)).toBe(0);
  for (const [name, bytes] of Object.entries(files)) expect(readFileSync(join(folder, name))).toEqual(bytes);
  return files;
}
