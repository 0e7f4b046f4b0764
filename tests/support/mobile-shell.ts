import type { Page } from "@playwright/test";
import type { Backend } from "./backend";

/** Where the mobile shell serves the client from. */
export const SHELL_ORIGIN = "http://127.0.0.1:59602";

/** Leads everything that the page asks of `origin` to the backend. */
export const serveFrom = (page: Page, origin: string, backend: Backend) =>
  page.route(`${origin}/**`, (route) =>
    // Not led on inside the browser, which would take the backend for the "self" of the content policy. Like a browser,
    // it asks again when the backend has just closed an idle connection: a lost check of the session signs out.
    route
      .fetch({ url: route.request().url().replace(origin, backend.origin), maxRedirects: 0, maxRetries: 3 })
      .then((response) => route.fulfill({ response }))
      .catch(() => route.abort().catch(() => {})),
  );

/**
 * Puts into the page what the app's own web view does, with one native plugin. `answers` gives the result of each
 * of its methods; `emit` calls the listeners of an event.
 */
export async function addPlugin(
  page: Page,
  name: string,
  answers: Record<string, (options: Record<string, unknown>) => unknown>,
) {
  await page.exposeFunction("callPlugin", (method: string, options: Record<string, unknown>) =>
    answers[method]?.(options),
  );
  await page.addInitScript(
    ({ name, methods }) => {
      const listeners: { event: string; call: (data: unknown) => void }[] = [];
      const promised = methods.map((method) => ({ name: method, rtype: "promise" }));
      Object.assign(window, {
        androidBridge: {},
        emitPluginEvent: (event: string) => {
          for (const listener of listeners) if (listener.event === event) listener.call({});
        },
        Capacitor: {
          PluginHeaders: [
            { name, methods: [...promised, { name: "addListener" }, { name: "removeListener" }] },
          ],
          nativePromise: (_plugin: string, method: string, options: object) =>
            Reflect.get(window, "callPlugin")(method, options ?? {}),
          nativeCallback: (
            _plugin: string,
            method: string,
            { eventName }: { eventName: string },
            call: (data: unknown) => void,
          ) => {
            if (method === "addListener") listeners.push({ event: eventName, call });
            return String(listeners.length);
          },
        },
      });
    },
    { name, methods: Object.keys(answers) },
  );
  return {
    emit: (event: string) => page.evaluate((type) => Reflect.get(window, "emitPluginEvent")(type), event),
  };
}
