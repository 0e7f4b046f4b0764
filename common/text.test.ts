import { expect, test } from "vitest";
import { cutText, isEmail } from "./text";

test.each([
  ["周会纪要", 2, "周会"],
  ["好😀", 3, "好😀"],
  ["好😀呀", 3, "好😀"],
  ["好😀呀", 2, "好"],
  ["好👍🏽", 3, "好"],
  ["好👨‍👩‍👧", 4, "好"],
  ["🇨🇳🇯🇵", 6, "🇨🇳"],
  ["好❤️", 2, "好"],
])("%s cut to %i is %s", (text, length, cut) => expect(cutText(text, length)).toBe(cut));

test.each([
  ["yu@example.com", true],
  ["陈雨@例子.中国", true],
  ["a@b..c.", true],
  ["a@..b", true],
  ["a@b", false],
  ["a@.b", false],
  ["a@b.", false],
  ["a@b.c@d", false],
  ["a b@c.d", false],
])("%s is an address: %s", (text, expected) => expect(isEmail(text)).toBe(expected));
