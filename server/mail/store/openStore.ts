import { existsSync } from "node:fs";
import { join } from "node:path";
import Database from "libsql";
import type { Backend } from "../../core/backend";
import { compact } from "../../core/compact";
import { keepPrivate } from "../../core/keepPrivate";
import { SCHEMA_STEPS } from "./schema";

/** No booleans: the database library ends the process when it is given one. */
type Value = string | number | Buffer | null;

/** Searches bring ever new statements. */
const KEPT_STATEMENTS = 300;

/** A checkpoint holds all requests up, so let each be short. */
const CHECKPOINT_PAGES = 250;

export type Store = ReturnType<typeof openStore>;

/** Follows a column, and takes one value: `asList(…)`. */
export const AMONG = "IN (SELECT value FROM json_each(?))";
export const asList = (values: Iterable<string | number>) => JSON.stringify([...values]);

/** The tables of mail.db. The file is made at the first use: most people connect no mailbox. */
export function openStore({ data, folder, clock }: Backend) {
  const file = join(folder, "mail.db");
  const statements = new Map<string, Database.Statement<[Value[]]>>();
  let opened: Database.Database | undefined;

  function database() {
    if (opened) return opened;
    const fresh = new Database(file);
    keepPrivate(file);
    fresh.exec(`PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL;
      PRAGMA synchronous = FULL; PRAGMA foreign_keys = ON`);
    fresh.exec(`PRAGMA wal_autocheckpoint = ${CHECKPOINT_PAGES}`);
    const { user_version: taken } = fresh.prepare("PRAGMA user_version").get() as { user_version: number };
    SCHEMA_STEPS.forEach((step, index) => {
      if (index >= taken) fresh.exec(`BEGIN; ${step}; PRAGMA user_version = ${index + 1}; COMMIT`);
    });
    opened = fresh;
    return fresh;
  }

  function prepared(sql: string) {
    let statement = statements.get(sql);
    if (!statement) {
      if (statements.size >= KEPT_STATEMENTS) statements.clear();
      statement = database().prepare<[Value[]]>(sql);
      statements.set(sql, statement);
    }
    return statement;
  }

  return {
    exists: () => Boolean(opened) || existsSync(file),
    now: () => clock.now().getTime(),
    /** Before a row that names its owner is made: the account may have been deleted during a wait. */
    expectOwner: data.expectOwner,
    /** Blobs come as ArrayBuffer here, and as Buffer from `get`. */
    all: <Row>(sql: string, ...values: Value[]) => prepared(sql).all(values) as Row[],
    get: <Row>(sql: string, ...values: Value[]) => prepared(sql).get(values) as Row | undefined,
    /** Gives the number of rows that it changed. */
    run: (sql: string, ...values: Value[]) => prepared(sql).run(values).changes,
    /** Gives the new row's id. */
    insert: (sql: string, ...values: Value[]) => Number(prepared(sql).run(values).lastInsertRowid),
    /** All or nothing. Inside another one it is a part of that. */
    transaction<Result>(work: () => Result): Result {
      const connection = database();
      if (connection.inTransaction) return work();
      connection.exec("BEGIN IMMEDIATE");
      try {
        const result = work();
        connection.exec("COMMIT");
        return result;
      } catch (error) {
        // A full disk ends the transaction by itself.
        if (connection.inTransaction) connection.exec("ROLLBACK");
        throw error;
      }
    },
    /**
     * Its transactions do not wait for the disk. They outlive a killed process, but maybe not a power cut. After a few
     * of them comes a `checkpoint`.
     */
    withoutFlush<Result>(work: () => Result): Result {
      database().exec("PRAGMA synchronous = NORMAL; PRAGMA wal_autocheckpoint = 0");
      try {
        return work();
      } finally {
        database().exec(`PRAGMA synchronous = FULL; PRAGMA wal_autocheckpoint = ${CHECKPOINT_PAGES}`);
      }
    },
    checkpoint: () => void database().exec("PRAGMA wal_checkpoint"),
    wipeRemoved: () => compact(database()),
    close() {
      // Closing alone keeps the lock until the statements are collected.
      opened?.exec(
        "PRAGMA journal_mode = DELETE; PRAGMA locking_mode = NORMAL; SELECT id FROM mailboxes LIMIT 1",
      );
      opened?.close();
      opened = undefined;
      statements.clear();
    },
  };
}
