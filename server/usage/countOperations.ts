import type { MiddlewareHandler } from "hono";
import type { Backend } from "../core/backend";
import type { SignedIn } from "../core/http";
import { createUsage } from "./history";
import { moduleOfCall } from "./modules";

const WRITES = ["POST", "PUT", "PATCH", "DELETE"];
/** A page sends these by itself, and they change nothing of the user's. */
const UNCOUNTED = [
  "/usage/",
  "/ai/followups/due/claim",
  "/anniversaries/reminders/check",
  "/mail/webmail/launch",
];

/** Counts the successful writes of users who record. */
export function countOperations(backend: Backend): MiddlewareHandler<SignedIn> {
  const { settingsOf, keepOperation } = createUsage(backend);
  return async (context, next) => {
    await next();
    const user: number | undefined = context.var.userId;
    if (user === undefined || !WRITES.includes(context.req.method) || !context.res.ok) return;
    const path = context.req.path.slice("/api".length);
    if (UNCOUNTED.some((start) => path.startsWith(start)) || !settingsOf(user).enabled) return;
    try {
      keepOperation(user, moduleOfCall(path));
    } catch (error) {
      // The write itself is done, and must be answered as done.
      console.error(error);
    }
  };
}
