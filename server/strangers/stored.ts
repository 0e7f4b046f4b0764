import type { Backend } from "../core/backend";
import type { Bulky } from "../core/bulky";
import type { Stored } from "../core/data";
import { type BulkyKind, declaredKinds, type Kind } from "../core/kinds";
import { mailEngine } from "../mail";

type Holdings = Record<string, readonly Partial<Stored>[]>;

const tablesOf = (backend: Backend) =>
  mailEngine(backend).store.all<{ name: string; sql: string }>(
    "SELECT name, sql FROM sqlite_schema WHERE type = 'table'",
  );

/** Each mail table counts by itself. Set apart, no id of one user is also an id of another. */
export function separateMailIds(backend: Backend) {
  const { store } = mailEngine(backend);
  store.transaction(() =>
    tablesOf(backend).forEach(({ name }, index) => {
      store.run(
        "INSERT INTO sqlite_sequence SELECT ?1, ?2 WHERE ?1 NOT IN (SELECT name FROM sqlite_sequence)",
        name,
        (index + 1) * 100_000,
      );
    }),
  );
}

function mailOf(backend: Backend, owner: number) {
  const { store } = mailEngine(backend);

  /** A row is its owner's by its own column, or by any row that it refers to. */
  function whereOwned(table: string): string {
    if (store.get("SELECT 1 FROM pragma_table_info(?) WHERE name = 'owner'", table))
      return `owner = ${owner}`;
    return store
      .all<{ table: string; from: string }>("SELECT * FROM pragma_foreign_key_list(?)", table)
      .map((key) => `${key.from} IN (SELECT rowid FROM ${key.table} WHERE ${whereOwned(key.table)})`)
      .join(" OR ");
  }
  const readable = (row: object) =>
    Object.fromEntries(
      Object.entries(row).map(([name, value]) => [
        name,
        value instanceof ArrayBuffer ? Buffer.from(value).toString() : value,
      ]),
    );

  return tablesOf(backend).flatMap(({ name }) => {
    const owned = whereOwned(name);
    return owned
      ? [[`mail.${name}`, store.all<object>(`SELECT * FROM ${name} WHERE ${owned}`).map(readable)]]
      : [];
  });
}

const kinds = () => declaredKinds() as (Kind<Stored> | BulkyKind<Bulky>)[];

export const recordOf = ({ data }: Backend, owner: number, id: number) =>
  kinds().flatMap((kind) => (kind.bulky ? [] : (data.collection(kind).get(owner, id) ?? [])))[0] as
    | Record<string, unknown>
    | undefined;

export function recordsOf({ data }: Backend, owner: number): Holdings {
  return Object.fromEntries(
    kinds().map((kind) => [
      kind.name,
      kind.bulky ? data.bulky(kind).find(owner, { limit: 100_000 }) : data.collection(kind).list(owner),
    ]),
  );
}

/** All that is stored for an owner, under the name of every kind and mail table that there is. */
export const holdingsOf = (backend: Backend, owner: number): Holdings => ({
  ...recordsOf(backend, owner),
  ...Object.fromEntries(mailOf(backend, owner)),
});
