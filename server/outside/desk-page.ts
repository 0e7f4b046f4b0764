/*
 * Renders the whole desk as one HTML document from plain data, without any client script.
 * `deskPage` lays out tabs, messages and blocks; a block renders its forms and a form its fields,
 * each through the `html` template. That template escapes the strings put into it, so `raw` must
 * be kept to constants written here, never to a value passed in. Arrays of fragments are joined in
 * order, and undefined or false leaves nothing behind.
 */
import { html, raw } from "hono/html";
import type { DeskBlock, DeskField, DeskForm } from "./desk";

/** The client's colours: the page stands alone, so that it opens without the client and without a sign-in. */
const STYLE = `
:root { color-scheme: light dark; --page: #fff; --panel: #f7f7f9; --hover: #f0f0f4; --line: #e7e7ec;
  --line-strong: #cfd0d8; --ink: #1c1d24; --muted: #575a68; --accent: #3a5fd0; --on-accent: #fff;
  --danger: #c62f3b; --danger-soft: #fdeeee; --success: #1e7a46; --success-soft: #e9f6ee }
@media (prefers-color-scheme: dark) { :root { --page: #17181d; --panel: #1c1d23; --hover: #2c2e37; --line: #2c2e37;
  --line-strong: #454856; --ink: #e9eaf0; --muted: #b0b3c0; --accent: #8fa8ff; --on-accent: #141830;
  --danger: #ff8f94; --danger-soft: #40252a; --success: #7fd4a2; --success-soft: #203529 } }
* { box-sizing: border-box; margin: 0 }
body { max-width: 760px; margin: auto; padding: 32px 16px 64px; background: var(--page); color: var(--ink);
  font: 14px/22px "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", system-ui, sans-serif; overflow-wrap: anywhere }
h1 { font-size: 22px; line-height: 30px } h2 { font-size: 15px } p { margin-top: 4px; color: var(--muted) }
nav { display: flex; flex-wrap: wrap; gap: 0 20px; margin-top: 16px; border-bottom: 1px solid var(--line) }
nav a { padding: 10px 0; color: var(--muted); text-decoration: none; white-space: nowrap }
nav a[aria-current] { color: var(--accent); box-shadow: inset 0 -2px var(--accent) }
section { padding: 20px 0; border-bottom: 1px solid var(--line) }
form { display: flex; flex-wrap: wrap; align-items: end; gap: 8px; margin-top: 12px }
label { display: grid; gap: 2px; color: var(--muted); font-size: 12px }
label.text { flex: 1 1 160px } label.textarea { flex: 1 1 100% }
label.checkbox { display: flex; flex-direction: row-reverse; align-items: center; gap: 4px; min-height: 32px }
input:not([type=checkbox]), textarea, button { min-height: 32px; padding: 4px 10px; border: 1px solid var(--line-strong);
  border-radius: 6px; background: var(--page); color: var(--ink); font: inherit; font-size: 14px }
input:not([type=checkbox]), textarea { width: 100% } input { accent-color: var(--accent) }
button { cursor: pointer } button:hover { background: var(--hover) }
button.primary { border-color: var(--accent); background: var(--accent); color: var(--on-accent) }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 1px }
code { display: block; margin-top: 8px; padding: 10px 12px; border-radius: 6px; background: var(--panel); user-select: all }
p[role] { margin-top: 16px; padding: 8px 12px; border-radius: 6px; background: var(--success-soft); color: var(--success) }
p[role=alert] { background: var(--danger-soft); color: var(--danger) }
@media (max-width: 767px) { input:not([type=checkbox]), button, label.checkbox { min-height: 44px } }
`;

/**
 * Gives one labelled control. The defaults make a field with only a name and a label an empty text
 * box.
 */
function field({ name, label, type = "text", value = "" }: DeskField) {
  // Any text but the empty one ticks the box, even "0" or "false"; to leave it unticked, pass ""
  // or omit the value.
  const ticked = value ? raw("checked") : "";
  // Functions, so that only the control in question is built. The keys must match the types tested
  // below, which is what lets `controls[type]` pass the type check.
  const controls = {
    textarea: () => html`<textarea name="${name}" rows="4">${value}</textarea>`,
    checkbox: () => html`<input type="checkbox" name="${name}" ${ticked}>`,
  };
  // The other types share one input. For `date` a browser accepts only the form 2024-05-01, and
  // for `datetime-local` 2024-05-01T09:30; with other text the control shows up empty.
  const control =
    type === "textarea" || type === "checkbox"
      ? controls[type]()
      : html`<input type="${type}" name="${name}" value="${value}" autocomplete="off">`;
  // The class ties the field to `label.text`, `label.textarea` and `label.checkbox` in STYLE; a
  // type without a rule there keeps the general label layout. Wrapping the control links it to its
  // text without an id.
  return html`<label class="${type}">${label}${control}</label>`;
}

/**
 * Without an `action` attribute the form posts to the address of the page itself, whose query
 * holds the ticket that the route asks for again. The name `action` belongs to the buttons: a
 * field or hidden value called so would lose to the button pressed, which comes later in the form.
 */
const form = ({ fields = [], hidden = {}, buttons }: DeskForm) =>
  html`<form method="post">
    ${Object.entries(hidden).map(([name, value]) => html`<input type="hidden" name="${name}" value="${value}">`)}
    ${fields.map(field)}
    ${buttons.map(
      ({ action, label, isPrimary }) =>
        html`<button name="action" value="${action}" class="${isPrimary ? "primary" : ""}">${label}</button>`,
    )}
  </form>`;

/**
 * The title also names the section for assistive technology. An empty or missing `code` adds no
 * code element.
 */
const block = ({ title, lines = [], code, forms = [] }: DeskBlock) =>
  html`<section aria-label="${title}">
    <h2>${title}</h2>
    ${lines.map((line) => html`<p>${line}</p>`)} ${code && html`<code>${code}</code>`} ${forms.map(form)}
  </section>`;

/**
 * Everything is optional because a refused visit is answered with an error alone, when neither the
 * user nor the tabs are known.
 */
interface DeskPage {
  tabs?: { label: string; address: string; isCurrent: boolean }[];
  blocks?: DeskBlock[];
  done?: string;
  /**
   * Shown with the role `alert`. Its colours in STYLE win over those of `p[role]` only by standing
   * later, as both selectors weigh the same.
   */
  error?: string;
}

/**
 * `aria-current` goes through `raw` because escaping would turn its quotes into entities and spoil
 * the attribute.
 */
export const deskPage = ({ tabs = [], blocks = [], done, error }: DeskPage) =>
  html`<!doctype html>
<html lang="zh-CN">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width, initial-scale=1">
    <title>模拟服务台</title>
    <style>${raw(STYLE)}</style>
  </head>
  <body>
    <h1>模拟服务台</h1>
    <p>在这里扮演外部服务的一方。这里没有连接任何真实的服务，请不要输入真实的账号或凭据。</p>
    <nav>
      ${tabs.map(
        ({ label, address, isCurrent }) =>
          html`<a href="${address}" ${isCurrent ? raw('aria-current="page"') : ""}>${label}</a>`,
      )}
    </nav>
    ${done && html`<p role="status">${done}</p>`} ${error && html`<p role="alert">${error}</p>`}
    ${blocks.map(block)}
  </body>
</html>`;
