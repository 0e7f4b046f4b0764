import type Database from "libsql";
import type { Stored } from "./data";
import type { BulkyKind } from "./kinds";

export interface Bulky extends Stored {
  /** The id of the record that this one belongs to: the note of a version, the run of an event. */
  readonly parent: number;
  /** Its place under the parent: 1 for the first, else one more than the last one that is there. */
  readonly sequence: number;
}

type Fields<T extends Bulky> = Omit<T, keyof Bulky>;

/** Both bounds are sequences, and neither is included. Without a limit, everything between them. */
interface Page {
  after?: number;
  before?: number;
  limit?: number;
  newestFirst?: boolean;
}

interface Finding<T> {
  /** Under this parent only. */
  parent?: number;
  /** Stands somewhere in the kind's `searchText`, in any case of letters. */
  text?: string;
  /** A field and the text that it holds. */
  having?: [field: keyof T & string, value: string];
  belowId?: number;
  limit: number;
}

/** Chinese has no spaces: each character is a token, so that a phrase of the index is any piece of the text. */
const tokensOf = (text: string) =>
  Array.from(text.toLowerCase(), (character) => character.codePointAt(0)?.toString(36)).join(" ");

/** Every call goes to the disk. Removing a parent leaves what is under it: call `removeAll`. */
export interface BulkyCollection<T extends Bulky> {
  get(owner: number, id: number): T | undefined;
  page(owner: number, parent: number, page?: Page): T[];
  last(owner: number, parent: number): T | undefined;
  /** Over all parents, the highest id first. */
  find(owner: number, finding: Finding<T>): T[];
  append(owner: number, parent: number, fields: Fields<T>): T;
  /** Raises `revision` by one and keeps the place. Fails when the record is missing. */
  update(owner: number, id: number, patch: Partial<Fields<T>>): T;
  remove(owner: number, id: number): boolean;
  removeAll(owner: number, parent: number): void;
  /** For a parent that goes to another owner. */
  giveAll(owner: number, parent: number, newOwner: number): void;
}

export function createBulkyCollections(
  database: Database.Database,
  expectOwner: (owner: number) => void,
  writeAsOne: <R>(work: () => R) => R,
) {
  const SELECT = "SELECT id, revision, parent, sequence, body FROM records";
  const ONE = "WHERE kind = ? AND owner = ? AND id = ?";
  const UNDER = "WHERE kind = ? AND owner = ? AND parent = ?";
  const selectPage = (order: string) =>
    database.prepare(
      `${SELECT} ${UNDER} AND sequence > ? AND sequence < ? ORDER BY sequence ${order} LIMIT ?`,
    );
  const [selectOldest, selectNewest] = [selectPage("ASC"), selectPage("DESC")];
  const selectOne = database.prepare(`${SELECT} ${ONE}`);
  const selectNext = database.prepare(
    `SELECT coalesce(max(sequence), 0) + 1 AS sequence FROM records ${UNDER}`,
  );
  const insertRow = database.prepare(
    "INSERT INTO records (kind, owner, parent, sequence, revision, body) VALUES (?, ?, ?, ?, 1, ?)",
  );
  const updateRow = database.prepare("UPDATE records SET revision = ?, body = ? WHERE id = ?");
  const deleteOne = database.prepare(`DELETE FROM records ${ONE}`);
  const deleteAll = database.prepare(`DELETE FROM records ${UNDER}`);
  const giveAll = database.prepare(`UPDATE records SET owner = ? ${UNDER}`);
  const writeText = database.prepare("INSERT OR REPLACE INTO record_texts (rowid, tokens) VALUES (?, ?)");
  const FITS = `kind = $name AND owner = $owner AND ($parent IS NULL OR parent = $parent)
    AND ($field IS NULL OR body ->> $field = $value)`;
  const findAmong = (index: string, more = "") =>
    database.prepare(
      `${SELECT} INDEXED BY ${index} WHERE ${FITS} ${more} AND id < $belowId ORDER BY id DESC LIMIT $limit`,
    );
  const findAnywhere = findAmong("records_by_kind");
  const findUnder = findAmong("records_by_parent", "AND parent = $parent");
  const findByText = database.prepare(
    `SELECT id, revision, parent, sequence, body FROM record_texts CROSS JOIN records ON id = record_texts.rowid
     WHERE record_texts MATCH $phrase AND record_texts.rowid < CAST($belowId AS INTEGER) AND ${FITS}
     ORDER BY record_texts.rowid DESC LIMIT $limit`,
  );

  return <T extends Bulky>({ name, searchText }: BulkyKind<T>): BulkyCollection<T> => {
    const read = (rows: unknown[]): T[] =>
      (rows as (Bulky & { body: string })[]).map(({ body, ...place }) => ({ ...JSON.parse(body), ...place }));
    const get = (owner: number, id: number) => read(selectOne.all(name, owner, id))[0];

    function page(owner: number, parent: number, wanted: Page = {}) {
      const { after = 0, before = Number.MAX_SAFE_INTEGER, limit = -1, newestFirst } = wanted;
      return read((newestFirst ? selectNewest : selectOldest).all(name, owner, parent, after, before, limit));
    }

    function find(owner: number, finding: Finding<T>) {
      const { parent = null, text, having, belowId = Number.MAX_SAFE_INTEGER, limit } = finding;
      const [field, value] = having ?? [null, null];
      const values = { name, owner, parent, field, value, belowId, limit };
      if (text) return read(findByText.all({ ...values, phrase: `owner${owner} "${tokensOf(text)}"` }));
      return read((parent === null ? findAnywhere : findUnder).all(values));
    }

    /** The owner is a token too, so that a search does not walk through the matches of others. */
    function indexed(owner: number, record: T) {
      if (searchText) writeText.run(record.id, `owner${owner} ${tokensOf(searchText(record))}`);
      return record;
    }

    return {
      get,
      page,
      find,
      last: (owner, parent) => page(owner, parent, { newestFirst: true, limit: 1 })[0],
      append(owner, parent, fields) {
        expectOwner(owner);
        return writeAsOne(() => {
          const { sequence } = selectNext.get(name, owner, parent) as { sequence: number };
          const { lastInsertRowid } = insertRow.run(name, owner, parent, sequence, JSON.stringify(fields));
          const id = Number(lastInsertRowid);
          return indexed(owner, { ...fields, id, revision: 1, parent, sequence } as T);
        });
      },
      update(owner, id, patch) {
        const current = get(owner, id);
        if (!current) throw new Error(`No ${name} ${id} of owner ${owner}`);
        const record = { ...current, ...patch, revision: current.revision + 1 };
        const { id: _id, revision, parent: _parent, sequence: _sequence, ...body } = record;
        return writeAsOne(() => {
          updateRow.run(revision, JSON.stringify(body), id);
          return indexed(owner, record);
        });
      },
      remove: (owner, id) => writeAsOne(() => deleteOne.run(name, owner, id).changes > 0),
      removeAll: (owner, parent) => writeAsOne(() => void deleteAll.run(name, owner, parent)),
      giveAll: (owner, parent, newOwner) =>
        writeAsOne(() => {
          giveAll.run(newOwner, name, owner, parent);
          if (searchText) for (const record of page(newOwner, parent)) indexed(newOwner, record);
        }),
    };
  };
}
