import type { Anniversary } from "common/anniversaries";
import { Hono } from "hono";
import type { Backend } from "../core/backend";
import { idParam, readBody, type SignedIn } from "../core/http";
import { createAnniversaries } from "./anniversaries";
import { anniversaryPatch, newAnniversary, reminderCheck } from "./bodies";

export function anniversaries(backend: Backend) {
  const { list, create, change, remove, due, dismiss } = createAnniversaries(backend);

  return new Hono<SignedIn>()
    .get("/anniversaries", (context) =>
      context.json(list(context.var.userId) satisfies readonly Anniversary[]),
    )
    .post("/anniversaries", async (context) =>
      context.json(create(context.var.userId, await readBody(context, newAnniversary)) satisfies Anniversary),
    )
    .put("/anniversaries/:id", async (context) => {
      const patch = await readBody(context, anniversaryPatch);
      return context.json(change(context.var.userId, idParam(context), patch) satisfies Anniversary);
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
