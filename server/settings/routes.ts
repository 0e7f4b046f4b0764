import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { Refusal, readBody, type SignedIn } from "../core/http";

/** One record for each key: a narrow pane must not rewrite the user's templates. */
interface Setting extends Stored {
  key: string;
  value: string;
}

const KEYS_PER_USER = 2000;
const settingsSchema = z.record(z.string().min(1).max(200, "设置项名称过长"), z.string());

export function settings({ data }: Backend) {
  const records = data.collection<Setting>("setting");

  return new Hono<SignedIn>()
    .get("/settings", (context) => {
      const prefix = context.req.query("prefix") ?? "";
      const wanted = records.list(context.var.userId).filter(({ key }) => key.startsWith(prefix));
      return context.json(Object.fromEntries(wanted.map(({ key, value }) => [key, value])));
    })
    .put("/settings", async (context) => {
      const owner = context.var.userId;
      const changes = Object.entries(await readBody(context, settingsSchema));
      data.transaction(() => {
        const stored = new Map(records.list(owner).map((setting) => [setting.key, setting]));
        for (const [key, value] of changes) {
          const current = stored.get(key);
          if (!current) stored.set(key, records.insert(owner, { key, value }));
          else if (current.value !== value) records.update(owner, current.id, { value });
        }
        if (stored.size > KEYS_PER_USER) throw new Refusal(400, "保存的设置项过多");
      });
      return context.json({ ok: true });
    })
    .delete("/settings/:key", (context) => {
      const owner = context.var.userId;
      const setting = records.list(owner).find(({ key }) => key === context.req.param("key"));
      if (setting) records.remove(owner, setting.id);
      return context.json({ ok: true });
    });
}
