import { getHeapStatistics } from "node:v8";
import type Database from "libsql";
import { Refusal } from "./http";

/** In bytes of JSON, as the index `long_records` has it. Years of daily use make a dozen such records. */
const LONG = 200_000;

/**
 * Records are answered from memory, where a byte takes up to two, and a list of them takes as much again: once the long
 * ones fill their part of it, another one is refused. Who writes on in one adds little, and always may.
 */
export function createLongTextCheck(database: Database.Database) {
  const room = getHeapStatistics().heap_size_limit / 8;
  const selectLengths = database.prepare(
    `SELECT total(octet_length(body)) AS taken, (SELECT octet_length(body) FROM records WHERE id = ?) AS before
     FROM records INDEXED BY long_records WHERE parent IS NULL AND octet_length(body) > ${LONG}`,
  );

  /** Gives the body back. A new record has no id yet. */
  return (body: string, id = 0) => {
    const length = Buffer.byteLength(body);
    if (length <= LONG) return body;
    const { taken, before } = selectLengths.get(id) as { taken: number; before: number | null };
    const added = length - (before ?? 0);
    if (added > LONG && taken + added > room)
      throw new Refusal(413, "服务器留给长内容的空间已满，没有保存。请把内容分成几份较短的再保存");
    return body;
  };
}
