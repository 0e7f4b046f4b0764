import { register } from "../tests/support/test";
import { openPage, type Row, scriptsUntil, type Tools } from "./tools";

export async function startUp(tools: Tools): Promise<Row[]> {
  const account = await register(tools.backend);

  const visitor = await openPage(tools);
  const signInScripts = await scriptsUntil(visitor, async () => {
    await visitor.goto("/");
    await visitor.getByRole("button", { name: "登录" }).waitFor();
  });

  const user = await openPage(tools, account);
  const firstPageScripts = await scriptsUntil(user, async () => {
    await user.goto("/");
    await user.getByRole("main").getByRole("heading").first().waitFor();
  });

  // Nothing under /api ever answers here: what shows all the same did not wait for it.
  const returning = await openPage(tools, account);
  await returning.route("**/api/**", () => {});
  const start = Date.now();
  await returning.goto("/");
  const painted = await returning
    .getByRole("link", { name: "待办清单" })
    .waitFor({ timeout: 5000 })
    .then(() => true)
    .catch(() => false);
  const firstPaint = Date.now() - start;

  return [
    { what: "JavaScript until the sign-in page shows", value: signInScripts, unit: "kB", limit: 150 },
    {
      what: "JavaScript until the first page after sign-in shows",
      value: firstPageScripts,
      unit: "kB",
      limit: 220,
    },
    { what: "Requests a returning user's first paint waits for", value: painted ? 0 : 1, unit: "", limit: 0 },
    { what: "First paint of a returning user", value: firstPaint, unit: "ms" },
  ];
}
