import type { MiddlewareHandler } from "hono";
import type { Backend } from "../core/backend";
import { Refusal, type SignedIn } from "../core/http";
import { createAccounts } from "./accounts";

/** For signed-in routes. The client hides these pages from others, but only the server can refuse them. */
export function requireAdministrator(backend: Backend): MiddlewareHandler<SignedIn> {
  const accounts = createAccounts(backend);
  return async (context, next) => {
    if (accounts.get(context.var.userId).role !== "admin") throw new Refusal(403, "当前账号没有管理权限");
    await next();
  };
}
