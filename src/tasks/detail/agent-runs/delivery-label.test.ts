/*
 * Fixes the order in which a run's label is chosen: waiting approvals beat even "delivered", a
 * known delivery state beats the status, the status serves when there is no delivery, and an
 * unknown state of a finished run stays unconfirmed.
 */
import type { HarnessRun } from "common/agent-runs";
import { expect, test } from "vitest";
import { harnessRunDeliveryLabel } from "./delivery-label";

test.each<[Partial<HarnessRun>, string, boolean]>([
  [{ delivery: { state: "delivered" }, pending_approval_count: 2 }, "2 项待审批", false],
  [{ delivery: { state: "awaiting_approval" } }, "有 项待审批", false],
  [{ status: "running", delivery: { state: "target_open" } }, "目标待办仍未完成", true],
  [{ status: "failed" }, "未交付", true],
  [{ status: "finished", delivery: { state: "archived" } }, "交付状态待确认", false],
])("%j reads %s", (fields, label, canRetry) => {
  const run = { id: "1", status: "finished", request_summary: "", ...fields };
  expect(harnessRunDeliveryLabel(run)).toMatchObject({ label, canRetry });
});
