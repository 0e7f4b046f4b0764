import { expect, test } from "vitest";
import { inGbk } from "../../tests/support/documents";
import { decodeText } from "./decodeText";

const SENTENCE = "我们在这里把资料整理成卡片，再放进知识库。";
/** "我們在這裡把資料整理成卡片，一張一張放進知識庫。" */
const BIG5 =
  "a7daadcca662b36fb8cca7e2b8eaaec6bee3b27aa6a8a564a4f9a141a440b169a440b169a9f1b669aabec3d1ae77a143";

test.each<[string, Buffer, string]>([
  ["UTF-8 whose end is cut off", Buffer.from(`${SENTENCE}完`).subarray(0, -1), `${SENTENCE}\ufffd`],
  ["GBK", inGbk(SENTENCE), SENTENCE],
  ["a few words in GBK", inGbk("name,city\n张三,杭州"), "name,city\n张三,杭州"],
  ["Big5", Buffer.from(BIG5, "hex"), "我們在這裡把資料整理成卡片，一張一張放進知識庫。"],
  ["UTF-16", Buffer.from(`${SENTENCE}\n第二行`, "utf16le"), `${SENTENCE}\n第二行`],
  ["UTF-16 of the other order", Buffer.from("name,城市\r\n", "utf16le").swap16(), "name,城市\r\n"],
  ["a plain text with a damaged letter", Buffer.from("hel\0lo"), "hel\0lo"],
  ["GBK with the zero that ended it in memory", inGbk("请查收附件\0"), "请查收附件\0"],
  ["a western text with such a zero", Buffer.from("d\xe9j\xe0 vu\n\0", "latin1"), "déjà vu\n\0"],
  ["a western text", Buffer.from("It\x92s a caf\xe9.", "latin1"), "It’s a café."],
])("without a declared charset, %s is read as it was written", (_, bytes, text) => {
  expect(decodeText(bytes)).toBe(text);
});
