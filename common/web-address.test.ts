/*
 * Runs each sample text through the shared address pattern and compares all addresses found, in
 * their order, with the expected list.
 */
import { expect, test } from "vitest";
import { WEB_ADDRESS } from "./web-address";

test.each([
  ["见 https://a.cn/b，记得看", ["https://a.cn/b"]],
  [
    "（https://a.cn/b）。「https://a.cn/c」——“https://a.cn/d”",
    ["https://a.cn/b", "https://a.cn/c", "https://a.cn/d"],
  ],
  ["(见 https://a.cn/b)然后 [https://a.cn/c]", ["https://a.cn/b", "https://a.cn/c"]],
  ["https://a.cn/北京_(消歧义)?x[]=1。", ["https://a.cn/北京_(消歧义)?x[]=1"]],
  [
    "https://a.cn/b. https://a.cn/c?! 'https://a.cn/d': https://a.cn/e.html,",
    ["https://a.cn/b", "https://a.cn/c", "https://a.cn/d", "https://a.cn/e.html"],
  ],
  [
    "看https://a.cn/b👍，https://a.cn/c❤️ https://a.cn/d🇨🇳后",
    ["https://a.cn/b", "https://a.cn/c", "https://a.cn/d"],
  ],
  ["**https://a.cn/b**后面 ~~https://a.cn/c~~", ["https://a.cn/b", "https://a.cn/c"]],
  ["HTTP://a.cn:8080/b/?c=1&d=%20#e\u200B后", ["HTTP://a.cn:8080/b/?c=1&d=%20#e"]],
  ["https://。 https://... www.a.cn ftp://a.cn", []],
])("the addresses in %j", (text, addresses) => {
  // With the g flag match returns whole addresses, but null when there are none.
  expect(text.match(WEB_ADDRESS) ?? []).toEqual(addresses);
});
