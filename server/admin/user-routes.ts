/*
 * Lets administrators list accounts, change a role and delete an account. A change reads its body
 * first, then `targetOf` checks the caller again and finds the account, and only then is anything
 * written. Both kinds of change leave an audit row that names the account.
 */
import type { AdminUser } from "common/admin";
import { type Context, Hono } from "hono";
import { z } from "zod";
import { type Account, createAccounts, expectAdministrator } from "../accounts";
import { recordAudit } from "../core/audit";
import type { Backend } from "../core/backend";
import { idParam, notFound, Refusal, readBody, type SignedIn } from "../core/http";
import { removeOwner } from "../core/rooms";

const roleChange = z.object({ role: z.enum(["admin", "user"], "请选择有效的角色") });

/**
 * Fields are picked by name, so whatever else an account holds stays out of the answers.
 */
const show = ({ id, username, email, role, created_at }: Account): AdminUser => ({
  id,
  username,
  email,
  role,
  created_at,
});

/** Nobody demotes or deletes themselves, so one administrator always stays. */
export function users(backend: Backend) {
  const accounts = createAccounts(backend);

  function targetOf(context: Context<SignedIn>) {
    // Asked again right before the change: two administrators may be demoting each other.
    expectAdministrator(backend, context.var.userId);
    const account = accounts.find(idParam(context));
    if (!account) throw notFound("用户不存在或已被删除");
    return account;
  }

  const audit = (actor: number, action: string, { username }: Account) =>
    recordAudit(backend, { source: "admin", action, actor, details: { target_username: username } });

  return new Hono<SignedIn>()
    .get("/admin/users", (context) => context.json(accounts.list().map(show)))
    .put("/admin/users/:id", async (context) => {
      const { role } = await readBody(context, roleChange);
      // Must come after the body is awaited: another request can take the caller's role away
      // during that wait.
      const account = targetOf(context);
      // An unchanged role writes nothing and leaves no audit row. Standing before the next check,
      // it also lets administrators send their own current role without a 400.
      if (account.role === role) return context.json(show(account));
      if (account.id === context.var.userId) throw new Refusal(400, "不能取消自己的管理员权限");
      return backend.data.transaction(() => {
        audit(context.var.userId, "user_updated", account);
        return context.json(show(accounts.update(account.id, { role })));
      });
    })
    .delete("/admin/users/:id", async (context) => {
      const account = targetOf(context);
      if (account.id === context.var.userId) throw new Refusal(400, "不能删除自己的账号");
      // The audit row is handed over as a callback, with the account read beforehand, so the name
      // is at hand whatever has been removed by then.
      await removeOwner(backend, account.id, () => audit(context.var.userId, "user_deleted", account));
      return context.json({ ok: true });
    });
}
