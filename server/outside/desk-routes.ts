/*
 * Serves the desk's pages and carries out what is pressed on them. Every request first passes
 * `visit`, which turns the ticket and the service name into a user and a section. A GET only
 * renders, while a POST runs one action and then redirects to a GET that shows the result.
 * Refusals become pages too; other errors are passed on.
 */
import { standInName } from "common/stand-ins";
import { type Context, Hono } from "hono";
import type { Backend } from "../core/backend";
import { noStore, notFound, Refusal, readBytes } from "../core/http";
import { DESK_PATH, DESK_SECTIONS, type DeskBlock, type DeskSection, deskPath, holderOf } from "./desk";
import { deskPage } from "./desk-page";
import { createOutages } from "./outages";

/**
 * 1,048,576 bytes, one mebibyte, for the whole encoded form.
 */
const FORM_LIMIT = 2 ** 20;

export function desk(backend: Backend) {
  const sections = DESK_SECTIONS.rows(backend);
  const outages = createOutages(backend);

  function visit(context: Context) {
    const ticket = context.req.query("ticket") ?? "";
    // Checked ahead of the service, so a caller without a valid ticket gets 403 whether or not the
    // service exists.
    const user = holderOf(backend, ticket);
    if (user === undefined) {
      throw new Refusal(403, "这个链接已失效，请回到连接器页面重新打开模拟服务台。");
    }
    const section = sections.find(({ service }) => service === context.req.param("service"));
    if (!section) throw notFound("没有这项模拟服务。");
    return { user, ticket, section };
  }

  function condition(user: number, { service }: DeskSection): DeskBlock {
    // Offers only the switch that would change the present state.
    const [line, button] = outages.isDown(user, service)
      ? ["服务出现故障：对它的请求都会失败。", { action: "recover", label: "恢复服务" }]
      : ["服务运行正常。", { action: "fail", label: "让服务出现故障" }];
    return { title: "服务状态", lines: [line], forms: [{ buttons: [button] }] };
  }

  function page(
    { user, ticket, section }: ReturnType<typeof visit>,
    told: { done?: string; error?: string },
  ) {
    const tabs = sections.map(({ service, label }) => ({
      label: standInName(label),
      address: deskPath(service, ticket),
      isCurrent: service === section.service,
    }));
    return deskPage({ tabs, blocks: [...section.blocks(backend, user), condition(user, section)], ...told });
  }

  // Splits `action` from the rest, so the section's function receives the form without it. A form
  // that names no action ends in the refusal below.
  function act(
    user: number,
    { service, actions }: DeskSection,
    { action = "", ...form }: Record<string, string>,
  ) {
    // Handled before the section's own actions, so a section cannot use these two names for
    // itself.
    if (action === "fail" || action === "recover") {
      outages.set(user, service, action === "fail");
      return action === "fail" ? "服务已设为故障。" : "服务已恢复。";
    }
    // A plain lookup would also find inherited members: `constructor` would yield a function and
    // be called.
    const work = Object.hasOwn(actions, action) ? actions[action] : undefined;
    if (!work) throw new Refusal(400, "没有这项操作。");
    return work(backend, user, form);
  }

  const path = `${DESK_PATH}/:service`;
  return new Hono()
    .use(path, noStore)
    .get(path, (context) => context.html(page(visit(context), { done: context.req.query("done") })))
    .post(path, async (context) => {
      const visitor = visit(context);
      const { user, ticket, section } = visitor;
      // Browsers send line breaks in forms as CRLF; this leaves a bare LF in the stored text. It
      // works on the encoded form, where a typed `%0D%0A` arrives as `%250D%250A` and stays as it
      // is.
      const sent = new URLSearchParams(
        (await readBytes(context, FORM_LIMIT)).toString().replaceAll("%0D%0A", "%0A"),
      );
      try {
        // The `await` has to stay inside the `try`, or a refusal from an asynchronous action would
        // miss the `catch`. If a name is sent twice, the last value wins.
        const done = await act(user, section, Object.fromEntries(sent));
        // So that reloading the page does not do it again.
        return context.redirect(`${deskPath(section.service, ticket)}&${new URLSearchParams({ done })}`, 303);
      } catch (error) {
        // The visitor is known here, so the refusal appears above the usual blocks. One thrown by
        // `visit` goes to `onError` and gets a bare page.
        if (!(error instanceof Refusal)) throw error;
        return context.html(page(visitor, { error: error.message }), error.status);
      }
    })
    .onError((error, context) => {
      if (!(error instanceof Refusal)) throw error;
      return context.html(deskPage({ error: error.message }), error.status);
    });
}
