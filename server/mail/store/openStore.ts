import { existsSync } from "node:fs";
import { join } from "node:path";
import Database from "libsql";
import type { Backend } from "../../core/backend";
import { compact } from "../../core/compact";
import { expectNoPromise, letGo, takeOver, transact } from "../../core/databases";
import { keepPrivate } from "../../core/keepPrivate";
import { createLoneWriteCheck } from "../../core/lone-writes";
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
  let connection: Database.Database | undefined;
  let isReady = false;
  const checkLoneWrite = createLoneWriteCheck();

  function database() {
    if (connection && isReady) return connection;
    // Kept when a full disk has no room for the tables: a second connection would meet the lock of the first.
    connection ??= new Database(file);
    keepPrivate(file);
    takeOver(connection, file, SCHEMA_STEPS);
    const owners =
      "SELECT owner FROM mailboxes UNION SELECT owner FROM demo_folders UNION SELECT owner FROM files";
    const { newest } = connection.prepare(`SELECT max(owner) AS newest FROM (${owners})`).get() as {
      newest: number | null;
    };
    data.expectGiven(newest ?? 0, file);
    connection.exec(`PRAGMA foreign_keys = ON; PRAGMA wal_autocheckpoint = ${CHECKPOINT_PAGES}`);
    isReady = true;
    return connection;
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

  function write(sql: string, values: Value[]) {
    const result = prepared(sql).run(values);
    if (result.changes > 0 && !database().inTransaction) checkLoneWrite();
    return result;
  }

  return {
    exists: () => isReady || existsSync(file),
    now: () => clock.now().getTime(),
    /** Before a row that names its owner is made: the account may have been deleted during a wait. */
    expectOwner: data.expectOwner,
    /** Blobs come as ArrayBuffer here, and as Buffer from `get`. */
    all: <Row>(sql: string, ...values: Value[]) => prepared(sql).all(values) as Row[],
    get: <Row>(sql: string, ...values: Value[]) => prepared(sql).get(values) as Row | undefined,
    /** Gives the number of rows that it changed. */
    run: (sql: string, ...values: Value[]) => write(sql, values).changes,
    /** Gives the new row's id. */
    insert: (sql: string, ...values: Value[]) => Number(write(sql, values).lastInsertRowid),
    /** All or nothing. Inside another one it is a part of that. */
    transaction<Result>(work: () => Result): Result {
      return database().inTransaction ? expectNoPromise(work()) : transact(database(), work);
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
      if (connection) letGo(connection, file);
      connection = undefined;
      isReady = false;
      statements.clear();
    },
  };
}
