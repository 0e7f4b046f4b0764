/*
 * Measures how much compressed JavaScript the sign-in page and each page in PAGES ask for until
 * their result is painted, and whether a signed-in user's first paint can do without the API. One
 * account is registered and filled first, then shared by all the signed-in loads. Each load gets a
 * browser profile of its own through `withNewPage`, so scripts that several pages share count
 * again in each row.
 */
import { register } from "../tests/support/test";
import { openToPaint, type Row, scriptsUntil, type Tools, withNewPage } from "./tools";

/** Every real page, with what it shows once it is of use, and the kB that it may need until then. */
const PAGES = [
  { name: "the first page after sign-in", address: "/", shown: "main textarea", limit: 200 },
  { name: "the task page", address: "/#/todos?view=all", shown: "[data-task-id]", limit: 220 },
  { name: "the matrix", address: "/#/matrix", shown: ".quadrant-body .task-check", limit: 220 },
  { name: "the quick notes", address: "/#/notes", shown: "main:has(.cm-content) article", limit: 290 },
  { name: "the cloud notes", address: "/#/cloud-notes", shown: "[data-note-id]", limit: 220 },
  { name: "the calendar", address: "/#/calendar", shown: "main [aria-busy=false]", limit: 200 },
  { name: "the habits", address: "/#/habits", shown: "main h1", limit: 200 },
  { name: "the knowledge bases", address: "/#/knowledge-bases", shown: "main h1", limit: 200 },
  { name: "the anniversaries", address: "/#/anniversaries", shown: "main input[type=search]", limit: 200 },
  { name: "the mail assistant", address: "/#/mail/assistant", shown: "[data-mail-id]", limit: 200 },
  { name: "the reading page", address: "/#/reading", shown: "main [aria-label=书架分组]", limit: 200 },
  { name: "the settings", address: "/#/settings?tab=features", shown: "#feature-mail select", limit: 200 },
  { name: "the usage report", address: "/#/usage-insights", shown: "main details", limit: 200 },
  { name: "the vault page", address: "/#/passwords", shown: "main details", limit: 200 },
  {
    name: "the knowledge preparation",
    address: "/#/knowledge",
    shown: "main input[type=search]",
    limit: 200,
  },
];

export async function startUp(tools: Tools): Promise<Row[]> {
  const account = await register(tools.backend);
  const user = account.user.id;
  // Filled before any page opens, since selectors such as [data-task-id] and [data-note-id] look
  // for records.
  await tools.backend.lever("tasks", { user, lists: 8, tasks: 100 });
  await tools.backend.lever("notes", { user, notes: 100 });
  await tools.backend.lever("cloud-notes", { user, notes: 100 });
  await tools.backend.lever("mail/connect", { user });

  // Without an account the profile starts with no stored session.
  const signIn = await scriptsUntil(tools, undefined, "/", "input[type=password]");
  const rows: Row[] = [
    { what: "JavaScript to show the sign-in page", value: signIn, unit: "kB", limit: 150 },
  ];
  // One after another: a script counts if it was requested before the paint, so loads competing
  // for the machine could shift the figures.
  for (const { name, address, shown, limit } of PAGES) {
    const value = await scriptsUntil(tools, account, address, shown);
    rows.push({ what: `JavaScript to show ${name}`, value, unit: "kB", limit });
  }

  // Nothing under /api ever answers here: what shows all the same did not wait for it.
  const firstPaint = await withNewPage(tools, account, async (page) => {
    // A handler that neither fulfils, continues nor aborts leaves the request pending.
    await page.route("**/api/**", () => {});
    // Only a failed open or paint becomes NaN; `withNewPage` closes the profile either way.
    return openToPaint(page, "/", "a[href^='#/todos']").catch(() => Number.NaN);
  });
  // A flag, not a number of requests: a paint after 300 ms gives 0, NaN gives 1, which is over the
  // limit of 0.
  const waits = Number.isNaN(firstPaint) ? 1 : 0;
  return [
    ...rows,
    { what: "Requests a returning user's first paint waits for", value: waits, unit: "", limit: 0 },
    { what: "First paint of a returning user", value: firstPaint, unit: "ms" },
  ];
}
