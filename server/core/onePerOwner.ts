import type { Collection, Fields, Stored } from "./data";

/** For a kind of which an owner has one record at most. Until the first change, the defaults stand for it. */
export function onePerOwner<T extends Stored>(records: Collection<T>, defaults: NoInfer<Fields<T>>) {
  return {
    read: (owner: number): Fields<T> => records.list(owner)[0] ?? defaults,
    change(owner: number, patch: Partial<Fields<T>>) {
      const [known] = records.list(owner);
      if (known) records.update(owner, known.id, patch);
      else records.insert(owner, { ...defaults, ...patch });
    },
  };
}
