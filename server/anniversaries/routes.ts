import type { Anniversary } from "common/anniversaries";
import { Hono } from "hono";
import type { Backend } from "../core/backend";
import { expectRevision, idParam, readBody, type SignedIn } from "../core/http";
import { idempotencyKey, writeOnce } from "../core/idempotency";
import { createAnniversaries } from "./anniversaries";
import { anniversaryChange, newAnniversary, reminderCheck } from "./bodies";

export function anniversaries(backend: Backend) {
  const { records, list, find, create, change, remove, due, dismiss } = createAnniversaries(backend);

  return new Hono<SignedIn>()
    .get("/anniversaries", (context) =>
      context.json(list(context.var.userId) satisfies readonly Anniversary[]),
    )
    .post("/anniversaries", async (context) => {
      const user = context.var.userId;
      const fields = await readBody(context, newAnniversary);
      const anniversary = writeOnce(backend, user, idempotencyKey(context), {
        scope: "anniversary",
        write: () => create(user, fields).id,
        find: (id) => records.get(user, id),
        change: ({ id }) => change(user, id, fields),
      });
      return context.json(anniversary satisfies Anniversary);
    })
    .put("/anniversaries/:id", async (context) => {
      const user = context.var.userId;
      const { expected_revision, ...patch } = await readBody(context, anniversaryChange);
      const record = find(user, idParam(context));
      expectRevision(record, expected_revision);
      return context.json(change(user, record.id, patch) satisfies Anniversary);
    })
    .delete("/anniversaries/:id", (context) => {
      remove(context.var.userId, idParam(context));
      return context.json({});
    })
    .post("/anniversaries/reminders/check", async (context) => {
      const { today } = await readBody(context, reminderCheck);
      return context.json(due(context.var.userId, today));
    })
    .post("/anniversaries/reminders/:id/dismiss", (context) => {
      dismiss(context.var.userId, idParam(context));
      return context.json({});
    });
}
