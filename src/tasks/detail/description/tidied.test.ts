/*
 * Checks that tidied text replaces what was sent, is trimmed, and keeps later writing below it.
 */
import { expect, test } from "vitest";
import { withTidied } from "./tidied";

test.each([
  ["nothing was written", "电话 客户", "## 待办\n- 给客户打电话"],
  ["something was added", "电话 客户\n周五前", "## 待办\n- 给客户打电话\n\n周五前"],
  ["the text was changed", "给客户写信", "## 待办\n- 给客户打电话\n\n给客户写信"],
])("tidying, while %s", (_, now, expected) => {
  expect(withTidied(" ## 待办\n- 给客户打电话\n", "电话 客户", now)).toBe(expected);
});
