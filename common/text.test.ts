import { expect, test } from "vitest";
import { cutText } from "./text";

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
