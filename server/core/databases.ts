import { writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type Database from "libsql";
import { isDiskFull } from "./disk-full";

/** The data folder cannot be used as it is. The message is for whoever starts the server. */
export class BadFolder extends Error {
  constructor(
    message: string,
    readonly code?: string,
  ) {
    super(message);
  }
}
export class FolderInUse extends BadFolder {}
export class FolderTooNew extends BadFolder {}

/** For the result of a transaction's work: whatever waits would go on after the commit. */
export function expectNoPromise<Result>(result: Result): Result {
  if (result instanceof Promise)
    throw new Error("The work of a transaction must not wait, but gave a promise");
  return result;
}

/** All or nothing. */
export function transact<Result>(database: Database.Database, work: () => Result): Result {
  database.exec("BEGIN IMMEDIATE");
  try {
    const result = expectNoPromise(work());
    database.exec("COMMIT");
    return result;
  } catch (error) {
    // A full disk ends the transaction by itself.
    if (database.inTransaction) database.exec("ROLLBACK");
    throw error;
  }
}

/**
 * Takes a database of the data folder for this process alone, and brings it up to date by the steps that it has not
 * taken: its `user_version` says how many it has. May be called again after a failure.
 */
export function takeOver(database: Database.Database, file: string, steps: readonly string[]) {
  let taken: number;
  try {
    database.exec("PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL");
    taken = (database.prepare("PRAGMA user_version").get() as { user_version: number }).user_version;
    if (taken < steps.length) {
      const missing = [...steps.slice(taken), `PRAGMA user_version = ${steps.length};`].join("\n");
      transact(database, () => database.exec(missing));
    }
  } catch (error) {
    const { code, message } = error as { code?: string; message: string };
    if (code === "SQLITE_BUSY") {
      throw new FolderInUse(`Another running server uses the data folder ${dirname(file)}.`);
    }
    throw new BadFolder(`${file} cannot be used: ${message}.`, code);
  }
  if (taken > steps.length) {
    throw new FolderTooNew(`A newer version has written the data folder ${dirname(file)}: start that one.`);
  }
}

/**
 * Ends the use of a database. An empty journal stays beside it: whoever copies a backup over a folder whose server was
 * killed then replaces the journal too, which would else write its newer pages into the older database.
 */
export function letGo(database: Database.Database, file: string) {
  try {
    // Closing alone keeps the lock until the statements are collected.
    database.exec(
      "PRAGMA journal_mode = DELETE; PRAGMA locking_mode = NORMAL; SELECT 1 FROM sqlite_schema LIMIT 1",
    );
    // Appending spares the journal of a server that has begun just now.
    writeFileSync(`${file}-wal`, "", { flag: "a", mode: 0o600 });
  } catch (error) {
    // Then the journal stays as it is, and the next start reads it.
    if (!isDiskFull(error)) throw error;
  }
  database.close();
}
