/*
 * Stores each user's settings as separate key and value records. Reading collects them into one
 * object, optionally by key prefix, and writing merges changes into what is there, all or nothing.
 */
import { z } from "zod";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { Refusal } from "../core/http";
import { defineKind } from "../core/kinds";

/** One record for each key: a narrow pane must not rewrite the user's templates. */
interface Setting extends Stored {
  key: string;
  value: string;
}
const SETTING = defineKind<Setting>("setting");

const KEYS_PER_USER = 2000;

export const settingChanges = z.record(z.string().min(1).max(200, "设置项名称过长"), z.string());

export function createSettings({ data }: Backend) {
  const records = data.collection(SETTING);

  return {
    read(user: number, prefix = ""): Record<string, string> {
      const wanted = records.list(user).filter(({ key }) => key.startsWith(prefix));
      return Object.fromEntries(wanted.map(({ key, value }) => [key, value]));
    },
    write: (user: number, changes: Record<string, string>) =>
      data.transaction(() => {
        // Indexing by key first turns each change into a single lookup. New records join the map,
        // so its size is the key count after the write.
        const stored = new Map(records.list(user).map((setting) => [setting.key, setting]));
        for (const [key, value] of Object.entries(changes)) {
          const current = stored.get(key);
          if (!current) stored.set(key, records.insert(user, { key, value }));
          else if (current.value !== value) records.update(user, current.id, { value });
        }
        // Checked after the inserts; throwing inside the transaction undoes them. A user at 2000
        // keys can still change existing ones, while one new key makes 2001 and is refused.
        if (stored.size > KEYS_PER_USER) throw new Refusal(400, "保存的设置项过多");
      }),
    remove(user: number, key: string) {
      const setting = records.list(user).find((each) => each.key === key);
      if (setting) records.remove(user, setting.id);
    },
  };
}
