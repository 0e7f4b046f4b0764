import type { Bulky } from "./bulky";
import type { Stored } from "./data";

interface Declaration<T> {
  /** Written into the data folder: changing it takes a migration. */
  name: string;
  /** The uploaded files that a record names. They are deleted with its owner. */
  files?(record: T): string[];
}

/** Records that are read whole and answered from memory: `data.collection(kind)`. */
export interface Kind<T extends Stored> extends Declaration<T> {
  bulky: false;
}

/** Records too many or too long to keep in memory, each under a parent: `data.bulky(kind)`. */
export interface BulkyKind<T extends Bulky> extends Declaration<T> {
  bulky: true;
  /** What `find` searches in. It is indexed at each write, so giving it to a kind later takes a migration. */
  searchText?(record: T): string;
}

const declared = new Map<string, Declaration<Stored>>();

function declare<K extends Declaration<Stored>>(kind: K): K {
  if (declared.has(kind.name)) throw new Error(`The kind "${kind.name}" is declared twice`);
  declared.set(kind.name, kind);
  return kind;
}

/** Call it once for a kind, at the top of the file that holds its rules. */
export const defineKind = <T extends Stored>(
  name: string,
  options?: Pick<Declaration<T>, "files">,
): Kind<T> => declare({ name, bulky: false, ...options });

export const defineBulkyKind = <T extends Bulky>(
  name: string,
  options?: Pick<BulkyKind<T>, "files" | "searchText">,
): BulkyKind<T> => declare({ name, bulky: true, ...options });

export const declaredKinds = () => [...declared.values()];
