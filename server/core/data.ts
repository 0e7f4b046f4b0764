import { closeSync, mkdirSync, openSync, readdirSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import Database from "libsql";
import { type Bulky, type BulkyCollection, createBulkyCollections } from "./bulky";
import { compact } from "./compact";
import { createLongTextCheck } from "./createLongTextCheck";
import { BadFolder, expectNoPromise, letGo, takeOver } from "./databases";
import { Refusal } from "./http";
import { keepPrivate } from "./keepPrivate";
import { type BulkyKind, declaredKinds, type Kind } from "./kinds";
import { createLoneWriteCheck } from "./lone-writes";
import { MIGRATIONS } from "./migrations";

export interface Stored {
  readonly id: number;
  readonly revision: number;
}

/** The owner of records that belong to no single account. */
export const EVERYONE = 0;

export type Fields<T extends Stored> = Omit<T, "id" | "revision">;

/**
 * Records of one kind, kept apart by owner. What is handed out is shared and frozen:
 * change a record through `update`, never in place.
 */
export interface Collection<T extends Stored> {
  /** In the order of creation. */
  list(owner: number): readonly T[];
  get(owner: number, id: number): T | undefined;
  /** Finds a record whoever owns it, for things that accounts share. */
  locate(id: number): { owner: number; record: T } | undefined;
  owners(): number[];
  insert(owner: number, fields: Fields<T>): T;
  /** Raises `revision` by one, unless `quiet`. Fails when the record is missing. */
  update(owner: number, id: number, patch: Partial<Fields<T>>, options?: { quiet?: boolean }): T;
  remove(owner: number, id: number): boolean;
  /** Hands a record to another owner; its id and revision stay. */
  give(owner: number, id: number, newOwner: number): void;
}

export interface Data {
  collection<T extends Stored>(kind: Kind<T>): Collection<T>;
  bulky<T extends Bulky>(kind: BulkyKind<T>): BulkyCollection<T>;
  /** All or nothing; may be nested. The work ends when it returns: one that gives a promise is refused. */
  transaction<R>(work: () => R): R;
  /** The records alone, of all kinds; gives the files that they named. For an account, see `removeOwner` in rooms.ts. */
  removeOwner(owner: number): string[];
  /** Once that is committed: from now on nothing is stored for this owner, whatever was still under way. */
  shutOut(owner: number): void;
  /** Refuses an owner who was shut out. For what is kept beside the records. */
  expectOwner(owner: number): void;
  /** Refuses the data folder if `file` names an owner whose id has yet to be given here. */
  expectGiven(owner: number, file: string): void;
  /** Wipes what was removed from the files. Not inside a transaction. */
  wipeRemoved(): void;
  /** Removes every record of everyone. Ids still go on from where they were. */
  clear(): void;
  close(): void;
}

const WHOLE = ["BEGIN IMMEDIATE", "COMMIT", "ROLLBACK"] as const;
const INNER = [
  "SAVEPOINT inner_work",
  "RELEASE inner_work",
  "ROLLBACK TO inner_work; RELEASE inner_work",
] as const;

/**
 * Records that are lost or older than what lies beside them give ids again: the next account would get that of an earlier
 * one, and with it the mail that is kept in another file.
 */
const olderThan = (file: string) =>
  new BadFolder(
    `In the data folder ${dirname(file)}, records.db is lost or older than ${basename(file)}: put a whole backup into an empty folder, or begin with an empty one.`,
  );

const lastId = (database: Database.Database) =>
  (
    database.prepare("SELECT max(seq) AS id FROM sqlite_sequence WHERE name = 'records'").get() as {
      id: number | null;
    }
  ).id ?? 0;

function expectRecords(database: Database.Database, file: string) {
  if (lastId(database) > 0) return;
  const folder = dirname(file);
  const names = readdirSync(folder, { recursive: true, encoding: "utf8" });
  const orphan = names.find((name) => name !== basename(file) && /^uploads.|^[^/\\]+\.db$/.test(name));
  if (!orphan) return;
  letGo(database, file);
  throw olderThan(join(folder, orphan));
}

function connect(file: string) {
  try {
    return new Database(file);
  } catch (error) {
    // The library has but a number for a folder or file of another user. The system says what it refuses.
    closeSync(openSync(file, "a"));
    throw error;
  }
}

export function openData(folder: string): Data {
  mkdirSync(folder, { recursive: true });
  const file = join(folder, "records.db");
  const database = connect(file);
  // Before the journal is made, which takes the mode of the database.
  for (const path of [folder, file, `${file}-wal`, join(folder, "uploads")]) keepPrivate(path);

  try {
    // Records are answered from memory, so a second process on the same folder would undo this one's changes.
    takeOver(database, file, MIGRATIONS);
  } catch (error) {
    database.close();
    throw error;
  }
  expectRecords(database, file);
  const selectKind = database.prepare(
    "SELECT id, owner, revision, body FROM records WHERE kind = ? ORDER BY id",
  );
  const insertRow = database.prepare("INSERT INTO records (kind, owner, revision, body) VALUES (?, ?, 1, ?)");
  const updateRow = database.prepare("UPDATE records SET revision = ?, body = ? WHERE id = ?");
  const deleteRow = database.prepare("DELETE FROM records WHERE id = ?");
  const giveRow = database.prepare("UPDATE records SET owner = ? WHERE id = ?");
  const selectOwned = database.prepare("SELECT body FROM records WHERE kind = ? AND owner = ?");
  const deleteOwned = database.prepare("DELETE FROM records WHERE owner = ?");

  // Every kind is read once and then answered from memory; a rollback drops the kinds that were written.
  type Held = { byOwner: Map<number, Map<number, Stored>>; ownerOf: Map<number, number> };
  const held = new Map<string, Held>();
  const written = new Set<string>();
  let depth = 0;
  const checkLoneWrite = createLoneWriteCheck();
  const expectRoom = createLongTextCheck(database);

  // Work under way ends with the process, so this need not outlive it.
  const shutOut = new Set<number>();

  function expectOwner(owner: number) {
    if (shutOut.has(owner)) throw new Refusal(401, "账号已不存在，请重新登录");
  }

  function load(kind: string): Held {
    const known = held.get(kind);
    if (known) return known;
    const fresh: Held = { byOwner: new Map(), ownerOf: new Map() };
    held.set(kind, fresh);
    for (const row of selectKind.all(kind) as {
      id: number;
      owner: number;
      revision: number;
      body: string;
    }[]) {
      // In a copy, each record would have a hidden class of its own: going through thousands would take 50 times as long.
      keep(fresh, row.owner, Object.assign(JSON.parse(row.body), { id: row.id, revision: row.revision }));
    }
    return fresh;
  }

  function keep(kind: Held, owner: number, record: Stored) {
    let records = kind.byOwner.get(owner);
    if (!records) {
      records = new Map();
      kind.byOwner.set(owner, records);
    }
    records.set(record.id, Object.freeze(record));
    kind.ownerOf.set(record.id, owner);
  }

  function transaction<R>(work: () => R): R {
    const [begin, commit, rollback] = depth === 0 ? WHOLE : INNER;
    if (depth === 0) written.clear();
    database.exec(begin);
    depth++;
    try {
      const result = expectNoPromise(work());
      database.exec(commit);
      return result;
    } catch (error) {
      for (const kind of written) held.delete(kind);
      // A full disk ends the transaction by itself.
      if (database.inTransaction) database.exec(rollback);
      throw error;
    } finally {
      depth--;
    }
  }

  /** A change that takes several statements, but is one write to whoever asks for it. */
  function writeAsOne<R>(work: () => R): R {
    // A part of its own would take twice as long where the text is searched.
    if (depth > 0) return work();
    checkLoneWrite();
    return transaction(work);
  }

  function collection<T extends Stored>({ name: kind }: Kind<T>): Collection<T> {
    const get = (owner: number, id: number) => load(kind).byOwner.get(owner)?.get(id) as T | undefined;
    const write = (statement: typeof insertRow, ...values: unknown[]) => {
      if (depth === 0) checkLoneWrite();
      written.add(kind);
      return statement.run(...values);
    };
    return {
      get,
      list: (owner) => [...(load(kind).byOwner.get(owner)?.values() ?? [])] as T[],
      owners: () => [...load(kind).byOwner.keys()],
      locate(id) {
        const owner = load(kind).ownerOf.get(id);
        const record = owner === undefined ? undefined : get(owner, id);
        return owner === undefined || !record ? undefined : { owner, record };
      },
      insert(owner, fields) {
        expectOwner(owner);
        const target = load(kind);
        const { lastInsertRowid } = write(insertRow, kind, owner, expectRoom(JSON.stringify(fields)));
        const record = { ...fields, id: Number(lastInsertRowid), revision: 1 } as unknown as T;
        keep(target, owner, record);
        return record;
      },
      update(owner, id, patch, options) {
        const current = get(owner, id);
        if (!current) throw new Error(`No ${kind} ${id} of owner ${owner}`);
        const revision = current.revision + (options?.quiet ? 0 : 1);
        const record: T = { ...current, ...patch, id, revision };
        const body = JSON.stringify({ ...record, id: undefined, revision: undefined });
        write(updateRow, revision, expectRoom(body, id), id);
        keep(load(kind), owner, record);
        return record;
      },
      remove(owner, id) {
        if (!get(owner, id)) return false;
        write(deleteRow, id);
        const target = load(kind);
        target.byOwner.get(owner)?.delete(id);
        target.ownerOf.delete(id);
        return true;
      },
      give(owner, id, newOwner) {
        const record = get(owner, id);
        if (!record) throw new Error(`No ${kind} ${id} of owner ${owner}`);
        if (owner === newOwner) return;
        write(giveRow, newOwner, id);
        const target = load(kind);
        target.byOwner.get(owner)?.delete(id);
        keep(target, newOwner, record);
        // Back into the order of creation.
        const received = [...(target.byOwner.get(newOwner) ?? [])].sort(
          ([first], [second]) => first - second,
        );
        target.byOwner.set(newOwner, new Map(received));
      },
    };
  }

  function removeOwner(owner: number): string[] {
    if (owner === EVERYONE) throw new Error("What belongs to everyone is not removed as a whole");
    const stored: string[] = [];
    for (const { name, files } of declaredKinds()) {
      written.add(name);
      if (held.get(name)?.byOwner.has(owner)) held.delete(name);
      if (!files) continue;
      for (const { body } of selectOwned.all(name, owner) as { body: string }[]) {
        stored.push(...files(JSON.parse(body)));
      }
    }
    deleteOwned.run(owner);
    return stored;
  }

  return {
    collection,
    bulky: createBulkyCollections(database, expectOwner, writeAsOne),
    transaction,
    removeOwner,
    shutOut: (owner) => void shutOut.add(owner),
    expectOwner,
    expectGiven(owner, file) {
      if (owner > lastId(database)) throw olderThan(file);
    },
    wipeRemoved() {
      // The search index only marks a text as deleted.
      database.exec("INSERT INTO record_texts (record_texts) VALUES ('optimize')");
      compact(database);
    },
    clear() {
      database.exec("DELETE FROM records");
      held.clear();
    },
    close: () => letGo(database, file),
  };
}
