/*
 * Checks the line that `auditLine` builds: the counts of a batch, and who is named when names are
 * missing.
 */
import type { AdminAuditEntry } from "common/admin";
import { expect, test } from "vitest";
import { auditLine } from "./audit-texts";

/**
 * Each case below overwrites some of these fields and keeps the rest.
 */
const entry = { action: "batch_processed", actor_display_name: "林夏", actor_username: "linxia" };

test.each([
  [{ details: { processed: 12, failed: 0 } }, "林夏 · 成功 12"],
  [{ details: { failed: 3 }, actor_display_name: "" }, "linxia · 成功 0 / 失败 3"],
  [{ action: "reply_sent", actor_display_name: "", actor_username: "" }, "已删除账号"],
])("an entry with %o reads %s", (changes, line) => {
  expect(auditLine({ ...entry, ...changes } as AdminAuditEntry)).toBe(line);
});
