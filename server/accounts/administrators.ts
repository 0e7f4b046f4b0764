import type { MiddlewareHandler } from "hono";
import type { Backend } from "../core/backend";
import { Refusal, type SignedIn } from "../core/http";
import { createAccounts } from "./accounts";

export function expectAdministrator(backend: Backend, user: number) {
  if (createAccounts(backend).get(user).role !== "admin") throw new Refusal(403, "当前账号没有管理权限");
}

/** For signed-in routes. The client hides these pages from others, but only the server can refuse them. */
export function requireAdministrator(backend: Backend): MiddlewareHandler<SignedIn> {
  return async (context, next) => {
    expectAdministrator(backend, context.var.userId);
    await next();
  };
}
