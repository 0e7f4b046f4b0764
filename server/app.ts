import { Hono } from "hono";
import type { Backend } from "./backend";
import { noStore, notFound, Refusal } from "./http";

/** The whole HTTP side of the backend, without a port: tests call it through `app.request`. */
export function createApp(_backend: Backend) {
  const api = new Hono();
  api.use(noStore);
  api.notFound(() => {
    throw notFound();
  });

  const app = new Hono();
  app.route("/api", api);
  app.onError((error, context) => {
    if (error instanceof Refusal) return context.json({ error: error.message, ...error.extra }, error.status);
    console.error(error);
    return context.json({ error: "服务暂时异常，请稍后重试" }, 500);
  });
  return app;
}
