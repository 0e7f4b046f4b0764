/*
 * Checks the text rules of composing as tables of inputs and results: recognising, splitting and
 * naming recipients, choosing the sender, and shaping pictures, file names and signatures. The
 * functions are called directly, without a composer or a server.
 */
import { publicOrigin } from "common/publicOrigin";
import { expect, test } from "vitest";
import { fittedSize } from "../files/compressing";
import { shortFileName } from "../files/file-texts";
import { mentionsAttachment, preferredAlias, senderText, toNamedRecipient, withSignature } from "./outgoing";
import { automatedWarning, chipName, isValidRecipient, sortPasted, typedRecipients } from "./recipients";

test.each([
  ["123456@qq.com", true],
  ["Ann Lee < ann+x@example.co >", true],
  ["ann@example", false],
  ["ann@example.com bob", false],
  ["张三@example.com", false],
])("%s as a recipient: %s", (text, isValid) => expect(isValidRecipient(text)).toBe(isValid));

test.each([
  ["a@x.cn; B@x.cn,oops\nc@x.cn，A@X.cn", ["a@x.cn", "c@x.cn"], ["oops"]],
  [
    '张 三 <a@x.cn>; "Lee, Ann"<c@x.cn> d@x.cn Bob <B@x.cn>',
    ["张 三 <a@x.cn>", '"Lee, Ann" <c@x.cn>', "d@x.cn"],
    [],
  ],
  ["e@x.cn 王五；<f@x.cn>", ["e@x.cn", "f@x.cn"], ["王五"]],
])("the pasted list %j gives each new address once, and names the rest", (pasted, added, invalid) => {
  expect(sortPasted(pasted, ["Bob <b@x.cn>"])).toEqual({ added, invalid });
});

// In the third row the two names differ: the chip finds 鲍勃 in the map under the lowercase address,
// while the mail gets no map and takes what stands before the at sign.
test.each([
  ['"Lee, Ann" <ann@x.cn>', "Lee, Ann", { email: "ann@x.cn", name: "Lee, Ann" }],
  ['"Ann \\"An\\" Lee" <ann@x.cn>', 'Ann "An" Lee', { email: "ann@x.cn", name: 'Ann "An" Lee' }],
  ["Bob@x.cn", "鲍勃", { email: "Bob@x.cn", name: "Bob" }],
  ["<eve@x.cn>", "<eve@x.cn>", { email: "eve@x.cn", name: "eve" }],
])("%s keeps its name on the chip and in the mail", (text, shown, recipient) => {
  expect(chipName(text, new Map([["bob@x.cn", "鲍勃"]]))).toBe(shown);
  expect(toNamedRecipient(text)).toEqual(recipient);
});

// A separator splits only behind an address, so the comma in `Lee, Ann` stays and the name gets
// quotes. A name that has quotes already does not match the pattern and passes unchanged.
test.each([
  ["Ann <a@x.cn>, 鲍勃<b@x.cn>；c@x.cn;", ["Ann <a@x.cn>", "鲍勃 <b@x.cn>", "c@x.cn"]],
  ["Lee, Ann <a@x.cn>", ['"Lee, Ann" <a@x.cn>']],
  ['"Lee, Ann" <a@x.cn>', ['"Lee, Ann" <a@x.cn>']],
])("%s is typed into a row", (typed, texts) => expect(typedRecipients(typed)).toEqual(texts));

test("automated addresses are seen behind a name too", () => {
  expect(automatedWarning(["ann@x.cn"])).toBeUndefined();
  expect(automatedWarning(["Shop <no-reply@x.cn>", "ann@x.cn"])).toMatch(/^no-reply@x.cn looks like/);
  expect(automatedWarning(["no-reply@x.cn", "news@x.cn"])).toMatch(/^2 recipients/);
});

// The primary alias stands second in the list, so the last two rows show that it goes before the
// first one.
test.each([
  ["sales@b.cn", "sales@b.cn"],
  ["me@another-mailbox.cn", "me@b.cn"],
  ["", "me@b.cn"],
])("with the preferred address %j mail goes out from %s", (preferred, sender) => {
  expect(preferredAlias([{ email: "sales@b.cn" }, { email: "me@b.cn", primary: true }], preferred)).toBe(
    sender,
  );
});

test.each([
  [" ", "a@x.cn"],
  ['<张"三>', "张三 <a@x.cn>"],
  ["Lee, Ann", '"Lee, Ann" <a@x.cn>'],
  ["张三，市场部", '"张三，市场部" <a@x.cn>'],
])("the sender named %j", (name, text) => expect(senderText("a@x.cn", name)).toBe(text));

// The last row has no whole word that counts: `attached` starts in the middle of one, and
// `attachments` goes on after `attachment`.
test.each([
  ["Please SEE the\nfiles.", true],
  ["It is attached", true],
  ["unattached attachments", false],
])("%j speaks of an attachment: %s", (text, speaks) => expect(mentionsAttachment(text)).toBe(speaks));

// 4000 × 3000 is scaled by 1080 / 3000 to 1440 × 1080. By the bounds alone 1080 × 14796 would end
// up about 79 wide, and 9000 × 400 about 85 high; the last two rows keep such pictures larger than
// that.
test.each([
  [4000, 3000, 1440, 1080],
  [3000, 1000, 1920, 640],
  [800, 600, 800, 600],
  [1080, 14796, 480, 6576],
  [9000, 400, 9000, 400],
])("a picture of %i × %i is sent as %i × %i", (givenWidth, givenHeight, width, height) => {
  const bounds = { quality: "low", maxWidth: 1920, maxHeight: 1080 } as const;
  expect(fittedSize(givenWidth, givenHeight, bounds)).toEqual({ width, height });
});

// Only the last dot begins the ending, so `.v2` belongs to the stem and is cut away with it.
test("a long file name keeps its ending", () => {
  expect(shortFileName(`${"表".repeat(30)}.v2.xlsx`)).toEqual({
    stem: `${"表".repeat(22)}…`,
    extension: ".xlsx",
  });
});

// An origin from VITE_PUBLIC_ORIGIN would win over the one passed in, so these rows need it to
// give none.
test.each([
  ["https://work.example.com/", "https://work.example.com"],
  ["http://8.8.8.8:3001", "http://8.8.8.8:3001"],
  ...[
    "http://127.0.0.1:3001",
    "http://localhost:3001",
    "http://192.168.1.5",
    "http://nas:3001",
    "http://[::1]",
  ].map((address) => [address, undefined]),
  ["", undefined],
])("a signature on a server at %j links to %s", (address, linked) => {
  const signed = withSignature("<p>好</p>", true, publicOrigin(address));
  // Without a link the pattern finds nothing, which gives the undefined of the table.
  expect(/href="([^"]+)"/.exec(signed)?.[1]).toBe(linked);
  expect(signed).toMatch(/^<p>好<\/p><p .*>Sent via .*Ferrow/);
});
