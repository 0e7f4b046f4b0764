import type { Backend } from "./backend";
import { EVERYONE, type Stored } from "./data";
import { createFiles } from "./files";
import { defineKind } from "./kinds";

/** A removed account whose uploads, and whose bytes in the databases, may still be on disk. */
interface Leftovers extends Stored {
  files: string[];
}
const LEFTOVERS = defineKind<Leftovers>("leftovers");

/** In the transaction of the removal: after it, nothing else names these files. */
export const noteLeftovers = ({ data }: Backend, files: string[]) =>
  void data.collection(LEFTOVERS).insert(EVERYONE, { files });

/** Never fails. What a full disk or a killed process left undone is done at the next start or removal. */
export async function wipeLeftovers(backend: Backend) {
  const { data, rooms } = backend;
  const records = data.collection(LEFTOVERS);
  const noted = records.list(EVERYONE);
  if (noted.length === 0) return;
  try {
    await Promise.all(noted.flatMap(({ files }) => files).map(createFiles(backend).remove));
    data.wipeRemoved();
    for (const room of rooms) room.wipeRemoved?.(backend);
    data.transaction(() => {
      for (const { id } of noted) records.remove(EVERYONE, id);
    });
  } catch (error) {
    console.error(error);
  }
}
