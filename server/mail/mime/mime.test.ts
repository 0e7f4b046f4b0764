/*
 * Tests the way of a mail in both directions: raw sources that are read by parseMail, and mails
 * from buildMail that are read back or searched as bytes. The sources are written by small helpers
 * in which one character stands for one byte, so that a test can hold bytes of any charset,
 * rightly labelled or not. Tables of cases carry most of the expectations on charsets, names of
 * files, broken structure and automatic mail. The last two tests cover large files next to small
 * ones and the mailbox for demonstration.
 */
import { randomBytes } from "node:crypto";
import PostalMime from "postal-mime";
import { describe, expect, test } from "vitest";
import { demoMails } from "../servers/demo-mails";
import { demoPicture } from "../servers/demo-pictures";
import { formatAddress, parseAddresses } from "./addresses";
import { buildMail } from "./buildMail";
import { digest } from "./digest";
import { parseMail } from "./parseMail";
import { signedContent } from "./signedContent";

const hex = (text: string) => Buffer.from(text, "hex");
/**
 * The subject ends in two characters of four bytes each, which only GB18030 has. The last
 * character of the text is e946: its second byte lies below a1, so GBK knows it and GB2312 does
 * not.
 */
const GB = {
  subject: hex("bcbeb6c8b1a8b8e69534b2359439fc36"),
  name: hex("d5c5ceb0"),
  text: hex("c7ebb2e9cad5e946"),
  file: hex("b1a8b1ed2e786c73"),
};
/**
 * Some second bytes are plain ASCII: b77c ends in the code of "|". Whoever splits or cleans such
 * text before decoding it breaks the character.
 */
const BIG5 = {
  subject: hex("b77cc4b3b371aabe"),
  name: hex("b3afa46aa4e5"),
  text: hex("bdd0b7c7aec9a558ae75"),
};

/**
 * Each byte becomes the character with the same code, and source turns it back into that byte.
 */
const raw = (bytes: Buffer) => bytes.toString("latin1");
const word = (charset: string, bytes: Buffer) => `=?${charset}?B?${bytes.toString("base64")}?=`;
/**
 * With "%" the bytes d5c5 become %D5%C5, as a parameter of a header has them, and with "=" they
 * become =D5=C5, as quoted-printable has them.
 */
const percent = (bytes: Buffer, sign: string) =>
  bytes.toString("hex").toUpperCase().replace(/../g, `${sign}$&`);
/**
 * Latin-1 keeps only the low byte of a character. Text beyond it has to pass through Buffer.from
 * and raw first, or it arrives as other bytes.
 */
const source = (...lines: string[]) => Buffer.from(lines.join("\r\n"), "latin1");

/**
 * The text part brings its own headers and its own blank line. The boundary holds "+" and "(",
 * which mean something else in a regular expression, so it has to be taken literally.
 */
const withFile = (headers: string[], textPart: string[], disposition: string) =>
  source(
    ...headers,
    'Content-Type: multipart/mixed; boundary="a+(b"',
    "",
    "--a+(b",
    ...textPart,
    "--a+(b",
    "Content-Type: application/octet-stream",
    `Content-Disposition: attachment; ${disposition}`,
    "Content-Transfer-Encoding: 8bit",
    "",
    "charset=gbk \xd5\xc5",
    "--a+(b--",
    "",
  );

describe("reading", () => {
  // The same mail in four disguises: every row has to give the same subject, sender, text and file
  // name, whatever its labels claim.
  test.each(
    Object.entries({
      "labelled as a subset of what it is": withFile(
        [`Subject: ${word("gb2312", GB.subject)}`, `From: ${word("GBK", GB.name)} <z@example.com>`],
        [
          'Content-Type: text/plain; charset="GB2312"',
          "Content-Transfer-Encoding: base64",
          "",
          GB.text.toString("base64"),
        ],
        `filename*=gbk''${percent(GB.file, "%")}`,
      ),
      "raw bytes without any label": withFile(
        [`Subject: ${raw(GB.subject)}`, `From: "${raw(GB.name)}" <z@example.com>`],
        ["", raw(GB.text)],
        `filename="${raw(GB.file)}"`,
      ),
      "HTML alone, quoted-printable, called ASCII": withFile(
        [`Subject: ${word("gb18030", GB.subject)}`, `From: ${raw(GB.name)} <z@example.com>`],
        [
          "Content-Type: text/html;",
          " charset=us-ascii",
          "Content-Transfer-Encoding: quoted-printable",
          "",
          `<style>p{}</style><p>${percent(GB.text, "=")}</p>`,
        ],
        `filename="${word("gbk", GB.file)}"`,
      ),
      "called UTF-8": withFile(
        [`Subject: ${word("utf-8", GB.subject)}`, `From: ${raw(GB.name)} <z@example.com>`],
        ["Content-Type: text/plain; charset=utf-8", "", raw(GB.text)],
        `filename="${raw(GB.file)}"`,
      ),
    }),
  )("GB18030: %s", async (_, bytes) => {
    const mail = await parseMail(bytes);
    expect(mail).toMatchObject({
      subject: "季度报告𠮷😀",
      from: { name: "张伟", address: "z@example.com" },
      text: "请查收镕",
      attachments: [{ filename: "报表.xls" }],
      hasAttachment: true,
    });
    // The content looks like a label of a charset and holds GBK bytes, yet a file has to come out
    // byte for byte and not decoded.
    expect(raw(mail.attachments[0]?.content ?? hex(""))).toBe("charset=gbk \xd5\xc5");
  });

  // The raw subject has no label of its own; the charset of the body is the only hint beside the
  // word in the sender.
  test.each(["big5", "cp950"])("Big5, called %s, also in raw headers", async (charset) => {
    const mail = await parseMail(
      source(
        `Subject: ${raw(BIG5.subject)}`,
        `From: ${word(charset, BIG5.name)} <c@example.tw>`,
        `Content-Type: text/plain; charset=${charset}`,
        "",
        raw(BIG5.text),
      ),
    );
    expect(mail).toMatchObject({ subject: "會議通知", from: { name: "陳大文" }, text: "請準時出席" });
  });

  // The last column gets the base64 of the text and may ignore it. In the row of padded pieces
  // each "YQ==" is one "a", so a decoder that stops at the first padding would lose the second.
  test.each([
    ["ordinary text", "你好\n再见", (code: string) => code],
    ["a line like the boundary", "你好\n--a+(b--\n再见", (code: string) => code],
    ["pieces that are padded each", "aa", () => "YQ==\r\nYQ=="],
    ["UTF-16", "你好\n再见", () => Buffer.from("你好\n再见", "utf16le").toString("base64")],
    ["a list's own lines below", "你好\n__\nThe list", () => "5L2g5aW9\r\n\r\n__\r\nThe list"],
  ])("base64 with %s", async (_, text, written) => {
    // The label says UTF-8 for each row, also for the one whose bytes are UTF-16.
    const part = ["Content-Type: text/plain; charset=utf-8", "Content-Transfer-Encoding: base64", ""];
    const code = written(Buffer.from(text).toString("base64"));
    const mail = await parseMail(withFile([], [...part, code], "filename=a.xls"));
    expect(mail).toMatchObject({ text, attachments: [{ filename: "a.xls" }] });
  });

  // The first character takes three bytes, so a cut after four leaves one byte of the second
  // character in the first word. The bytes of both words have to be joined before they are
  // decoded.
  const [cutChinese, raw1252] = [Buffer.from("发票已开具"), hex("636166e9")];
  // Each code switches to Japanese at its start and back to ASCII at its end, so both words are
  // complete in themselves.
  const JIS = ["1b2442242a434e1b2842", "1b24422469243b1b2842"];
  // Two rows pull against each other: c7c3 in a word called Latin is also a valid pair in GBK but
  // has to stay two accented letters, while the bytes of a Chinese name in such a word have to
  // become Chinese. In the row of raw GBK each pair, such as cfb5, is valid UTF-8 too, so validity
  // alone cannot decide.
  test.each([
    [
      "a character cut between padded words",
      `${word("utf-8", cutChinese.subarray(0, 4))}\r\n ${word("utf-8", cutChinese.subarray(4))}`,
      "发票已开具",
    ],
    ["raw bytes of the word's own charset", `=?gb2312?Q?${raw(GB.name)}=20a_b?=`, "张伟 a b"],
    ["raw Latin letters", `=?iso-8859-1?Q?${raw(raw1252)}?= au lait`, "café au lait"],
    ["bytes of another charset than the word's", `=?utf-8?Q?${raw(GB.name)}?=`, "张伟"],
    [
      "words that have their own escapes",
      JIS.map((code) => word("iso-2022-jp", hex(code))).join(" "),
      "お知らせ",
    ],
    ["two charsets side by side", `${word("gbk", GB.name)} ${word("big5", BIG5.name)}`, "张伟陳大文"],
    ["Chinese in a word without a charset", word("unknown-8bit", GB.name), "张伟"],
    ["Latin letters in a word without a charset", word("unknown-8bit", hex("72e9756e696f6e")), "réunion"],
    ["Chinese in a word called Latin", `=?iso-8859-1?Q?${percent(GB.name, "=")}?=`, "张伟"],
    ["UTF-8 in a word called Latin", word("iso-8859-1", cutChinese), "发票已开具"],
    ["accents side by side", `=?iso-8859-1?Q?OP=C7=C3O,_inscri=E7=E3o?=`, "OPÇÃO, inscrição"],
    ["raw GBK that could be UTF-8", raw(hex("cfb5cdb3cda8d6aa")), "系统通知"],
    ["raw UTF-8", raw(Buffer.from("Καλημέρα, привет, café, 通知")), "Καλημέρα, привет, café, 通知"],
  ])("a subject with %s", async (_, subject, expected) => {
    expect((await parseMail(source(`Subject: ${subject}`, "", "x"))).subject).toBe(expected);
  });

  // The columns are the names of the parts in their order, the expected text, and the names that
  // remain as files. An empty name makes a text part without any name.
  test.each([
    ["one", ["a.txt"], "in a.txt", []],
    ["two", ["a.txt", "b.txt"], "in a.txt", ["b.txt"]],
    ["HTML beside text", ["a.txt", "b.html"], "in a.txt", ["b.html"]],
    ["text beside HTML", ["a.html", "b.txt"], "in a.html", ["b.txt"]],
    ["a text before them", ["", "a.txt", "b.txt"], "in ", ["a.txt", "b.txt"]],
  ])(
    "of texts with a name, the first is the mail's own in want of another: %s",
    async (_, names, text, files) => {
      const part = (name: string, inDisposition: boolean) => {
        const type = `Content-Type: text/${name.endsWith("html") ? "html" : "plain"}`;
        const named = inDisposition
          ? `${type}\r\nContent-Disposition: inline; filename=${name}`
          : `${type}; name=${name}`;
        return ["--b", name ? named : type, "", `in ${name}`];
      };
      // A name may stand in the disposition or in the type, and both ways have to give the same
      // result.
      for (const inDisposition of [true, false]) {
        const parts = names.flatMap((name) => part(name, inDisposition));
        const mail = await parseMail(
          source("Content-Type: multipart/mixed; boundary=b", "", ...parts, "--b--"),
        );
        expect([mail.text, mail.attachments.map(({ filename }) => filename)]).toEqual([text.trim(), files]);
      }
    },
  );

  // In a mixed mail a named inline text stays a file beside a body and becomes the text only where
  // the body is empty. Called an attachment it stays a file even then. Without a name, or inside
  // an alternative, it is added below the body.
  test.each([
    ["mixed", "inline; filename=log.txt", "Body", "Body", ["log.txt"]],
    ["mixed", "inline; filename=log.txt", "", "in the file", []],
    ["mixed", "attachment; filename=log.txt", "", "", ["log.txt"]],
    ["mixed", "inline", "Body", "Body\nin the file", []],
    ["alternative", "inline; filename=log.txt", "Body", "Body\nin the file", []],
  ])("a text in a multipart/%s that comes %j beside %j", async (kind, disposition, body, text, files) => {
    const mail = await parseMail(
      source(
        `Content-Type: multipart/${kind}; boundary=b`,
        ...["", "--b", "", body, "--b", "Content-Type: text/plain", `Content-Disposition: ${disposition}`],
        ...["", "in the file", "--b--", ""],
      ),
    );
    expect([mail.text, mail.attachments.map(({ filename }) => filename)]).toEqual([text, files]);
  });

  // The second column holds one character for each byte. Codes such as 92 and 93 are control
  // characters in ISO-8859-1 but quotes in windows-1252, and the quotes are expected under either
  // label. One broken byte in good UTF-8 has to cost one replacement sign and not turn the whole
  // text into another charset. The four dots would also pass as two pairs of GBK, and still have
  // to stay dots.
  test.each([
    ["; charset=windows-1252", "\x93It\x92s\x94 \x96 caf\xe9\x85 \x8012", "“It’s” – café… €12"],
    ["; charset=iso-8859-1", "\x95 it\x92s", "• it’s"],
    ["; charset=us-ascii", "it\x92s", "it’s"],
    ["", "it\x92s", "it’s"],
    ["; charset=gb2312", raw(Buffer.from("发票 已开具")), "发票 已开具"],
    ["; charset=gb2312", raw(Buffer.from("会议改到周三下午三点")), "会议改到周三下午三点"],
    ["; charset=iso-8859-1", raw(Buffer.from("验证码是 482913")), "验证码是 482913"],
    [
      "; charset=iso-8859-1",
      "informa\xe7\xf5es, inscri\xe7\xe3o, se\xe7\xe3o",
      "informações, inscrição, seção",
    ],
    ["; charset=utf-8", "informa\xe7\xf5es", "informações"],
    ["; charset=iso-8859-1", "caf\xe9", "café"],
    ["; charset=iso-8859-1", "\x93wait\x85\x94", "“wait…”"],
    ["; charset=utf-8", `${raw(Buffer.from("发票已开具"))}\xe4 x`, "发票已开具\ufffd x"],
    ["; charset=unknown-8bit", raw(GB.name), "张伟"],
    ["; charset=iso-8859-1", raw(GB.text), "请查收镕"],
    ["; charset=windows-1252", `A4 ${raw(GB.name)}`, "A4 张伟"],
    ["; charset=iso-8859-1", "\xb7\xb7\xb7\xb7 Men\xfc \xb7\xb7\xb7\xb7", "···· Menü ····"],
    ["; charset=nonsense", raw(GB.name), "张伟"],
    ["; charset=nonsense", "caf\xe9", "café"],
    ["; charset=ANSI_X3.4-1968", "a  b", "a  b"],
    ["; charset=ANSI_X3.4-1968", raw(GB.name), "张伟"],
    ["; charset=zh_CN.UTF-8; format=flowed", raw(Buffer.from("张伟 \r\n好")), "张伟 好"],
    ["; charset=gb 2312", raw(GB.name), "张伟"],
    ["; charset=us-ascii (Plain text)", raw(GB.name), "张伟"],
  ])("a text/plain%s that holds %j", async (charset, written, text) => {
    // Every row carries this name too: 92 in a name called ISO-8859-1 has to become the same quote
    // as in a text.
    const file = `filename*=iso-8859-1''it%92s.txt`;
    const mail = await parseMail(withFile([], [`Content-Type: text/plain${charset}`, "", written], file));
    expect(mail).toMatchObject({ text, attachments: [{ filename: "it’s.txt" }] });
  });

  test("an invitation is offered once, and what has no name gets one that opens", async () => {
    const calendar = ["Content-Type: text/calendar; method=REQUEST", "", "BEGIN:VCALENDAR"];
    // The same invitation once more, as mail programs send it for those that do not read the
    // calendar part.
    const named = ["Content-Type: application/octet-stream; name=invite.ics", "", "BEGIN:VCALENDAR"];
    const filesOf = async (...parts: string[][]) => {
      const lines = parts.flatMap((part) => ["--b", ...part]);
      const mail = await parseMail(
        source("Content-Type: multipart/mixed; boundary=b", "", ...lines, "--b--"),
      );
      return mail.attachments.map(({ filename }) => filename);
    };
    expect(await filesOf(calendar, named)).toEqual(["invite.ics"]);
    // With no named copy beside it the calendar itself is offered. Both names are made up, and
    // their endings come from the types.
    expect(await filesOf(calendar, ["Content-Type: application/pdf", "", "%PDF"])).toEqual([
      "日程.ics",
      "未命名附件.pdf",
    ]);
  });

  // The end of a whole day event is the first day after it: 20261008 is shown as the 7th, and an
  // event from the 1st to the 2nd lasts one day and is shown without an end.
  test.each([
    [
      ["DTSTART;TZID=Asia/Shanghai:20261228T150000", "DTEND;TZID=Asia/Shanghai:20261228T163000"],
      "2026年12月28日 15:00 – 16:30（Asia/Shanghai）",
    ],
    [["DTSTART;VALUE=DATE:20261001", "DTEND;VALUE=DATE:20261008"], "2026年10月1日 – 2026年10月7日"],
    [["DTSTART;VALUE=DATE:20261001", "DTEND;VALUE=DATE:20261002"], "2026年10月1日"],
    [["STATUS:CANCELLED", "DTSTART;VALUE=DATE:20261001"], "2026年10月1日", "已取消\n"],
  ])(
    "an invitation that is a calendar alone says what, when and where: %j",
    async (times, when, before = "") => {
      // This start stands before the event. Read from the whole calendar instead of the event, it
      // could pass for the time of the invitation.
      const zone = ["BEGIN:VTIMEZONE", "DTSTART:19700101T000000", "END:VTIMEZONE"];
      // The reminder has a description of its own, which would replace that of the event if the
      // reading did not stop at the next BEGIN.
      const reminder = ["BEGIN:VALARM", "DESCRIPTION:Reminder", "END:VALARM"];
      // The line that begins with two spaces continues the place: unfolding takes the line break
      // and one space away, and the other space stays between the two words. The escaped comma and
      // the escaped line end have to lose their backslashes.
      const texts = ["SUMMARY:评审\\, 第二轮", "LOCATION:三楼", "  会议室", "DESCRIPTION:请带上\\n排期表"];
      const event = ["BEGIN:VEVENT", ...times, ...texts, ...reminder, "END:VEVENT"];
      const calendar = ["BEGIN:VCALENDAR", ...zone, ...event, "END:VCALENDAR"];
      const mail = await parseMail(
        source("Content-Type: text/calendar", "", raw(Buffer.from(calendar.join("\r\n")))),
      );
      expect(mail.text).toBe(`${before}评审, 第二轮\n时间：${when}\n地点：三楼 会议室\n\n请带上\n排期表`);
      expect(mail.attachments).toMatchObject([{ filename: "日程.ics" }]);
    },
  );

  // Two tests depend on what is inside: one expects its text, the other looks for the last
  // character of that text among the bytes. Another signature has to keep both.
  const signed =
    "MIAGCSqGSIb3DQEHAqCAMIACAQExDTALBglghkgBZQMEAgEwgAYJKoZIhvcNAQcBoIAkgAQ/Q29udGVudC1UeXBlOi" +
    "B0ZXh0L3BsYWluOyBjaGFyc2V0PXV0Zi04DQoNCuetvui/h+WQjeeahOato+aWhw0KAAAAAAAAMYGOMIGLAgEBMCQw" +
    "DDEKMAgGA1UEAwwBYQIUc6BPzkx/ucajEprD/TtllPlFhfMwCwYJYIZIAWUDBAIBMAoGCCqGSM49BAMCBEcwRQIhAI" +
    "YJPpECZSSNt7fSV6UJO1yWuO7pXrFUq6z9hOtwJHMRAiAzlUXYCj6MHPz4UR589ROq0DAo68zj+tKGhSk6fV0FYAAA" +
    "AAAAAA==";
  test("a mail inside its own signature is read, and an encrypted one says why it cannot be", async () => {
    const read = (type: string, body: string) =>
      parseMail(
        source("Subject: S", `Content-Type: ${type}`, "Content-Transfer-Encoding: base64", "", body, ""),
      );
    const mail = await read("application/pkcs7-mime; smime-type=signed-data; name=smime.p7m", signed);
    // The wrapping of the signature is no file for the reader, so the list of attachments has to
    // be empty.
    expect(mail).toMatchObject({ subject: "S", text: "签过名的正文", attachments: [] });
    // Damaged in three ways: without its beginning, with nothing but a beginning, and empty. The
    // cut at 40 is a multiple of four, so what follows is still good base64, only 30 bytes further
    // on. Each time the reader gets a notice and keeps the file.
    for (const body of [signed.slice(40), "MIAG", ""])
      expect(await read("application/pkcs7-mime; name=smime.p7m", body)).toMatchObject({
        text: expect.stringContaining("已加密"),
        attachments: [{ filename: "smime.p7m" }],
      });
  });

  test.each([
    ["a signed mail of 60 MB comes in 60,000 pieces, and is read", 60_000, true],
    ["one that is made of nothing but pieces is not", 300_000, false],
  ])("%s", (_, count, isRead) => {
    const bytes = Buffer.from(signed, "base64");
    // The character takes three bytes in UTF-8 and two more are passed over, so the pieces are put
    // in behind the text and do not cut it.
    const end = bytes.indexOf("文") + 5;
    // Each piece is two bytes long, so the source grows by 120,000 bytes or by 600,000. The test
    // needs no mail of 60 MB, since the number of pieces decides.
    const pieces = Buffer.alloc(2 * count, hex("0400"));
    const content = signedContent(Buffer.concat([bytes.subarray(0, end), pieces, bytes.subarray(end)]));
    // Content that is undefined counts as not read, like content without the text.
    expect(Boolean(content?.includes("签过名的正文"))).toBe(isRead);
  });

  test("pictures that are named by their addresses belong to the text", async () => {
    // The pictures have no Content-ID, only an address. The HTML writes the "&" of the second one
    // as an entity, so the addresses match only after it is decoded.
    const picture = (address: string) => ["--b", "Content-Type: image/png", `Content-Location: ${address}`];
    const mail = await parseMail(
      source(
        ...["Content-Type: multipart/related; boundary=b", "", "--b", "Content-Type: text/html", ""],
        '<img src="pic/a.png"><td background=http://x.example/b?c&amp;d><img src="http://x.example/e">',
        ...[...picture("pic/a.png"), "", "a", ...picture("http://x.example/b?c&d"), "", "b", "--b--"],
      ),
    );
    // The ids are taken from the result, as the test does not prescribe how they are made. It asks
    // only that the HTML and the attachments agree; the third address has no part and stays as it
    // was.
    const ids = mail.attachments.map(({ contentId = "" }) => `cid:${encodeURIComponent(contentId)}`);
    expect(mail.html).toBe(`<img src="${ids[0]}"><td background=${ids[1]}><img src="http://x.example/e">`);
    expect(mail.hasAttachment).toBe(false);
  });

  test("a picture that no page can show is a file; a version of the text for other programs is none", async () => {
    const part = (type: string, ...rest: string[]) => ["--b", `Content-Type: ${type}`, ...rest, "", "x"];
    const mail = await parseMail(
      source(
        ...["Content-Type: multipart/related; boundary=b", ""],
        ...["--b", "Content-Type: text/html", "", "<img src=cid:scan><img src=cid:photo>"],
        ...part("text/x-amp-html"),
        ...part("image/tiff; name=scan.tif", "Content-ID: <scan>"),
        ...part("image/png; name=photo.png", "Content-ID: <photo>"),
        "--b--",
      ),
    );
    // The HTML shows both pictures by their ids, but only the PNG may count as inline. The arrays
    // must be equally long, so the part for other programs may not turn up here at all.
    expect(mail.attachments).toMatchObject([
      { filename: "scan.tif", inline: false },
      { filename: "photo.png", inline: true },
    ]);
  });

  test("of a file's two names the one in its own script counts", async () => {
    // The plain name comes first and is a makeshift for old programs. The encoded one holds the
    // UTF-8 bytes of two Chinese characters and has to win in spite of the order.
    const names = `filename="__.pdf"; filename*=utf-8''%E5%90%88%E5%90%8C.pdf`;
    expect((await parseMail(withFile([], ["", "x"], names))).attachments[0]?.filename).toBe("合同.pdf");
  });

  // Each entry opens a multipart whose first part is the next entry. None of the 400 is closed and
  // the innermost has no text, so an empty text is expected, while the head has to survive.
  const nested = Array.from(
    { length: 400 },
    (_, at) => `Content-Type: multipart/mixed; boundary=b${at}\r\n\r\n--b${at}`,
  );
  // The lines of a row follow straight after the three headers of the test, so a row has to bring
  // the blank line itself, and one of them leaves it out on purpose.
  test.each([
    ["a boundary that never comes", ["Content-Type: multipart/mixed; boundary=x", "", "hello"], "hello"],
    ["no boundary named", ["Content-Type: multipart/alternative", "", "hello"], "hello"],
    [
      "another boundary than the one named",
      [
        "Content-Type: multipart/mixed; boundary=x",
        "",
        "--y",
        "Content-Type: text/plain",
        "",
        "hello",
        "--y--",
      ],
      "hello",
    ],
    ["no closing boundary", ["Content-Type: multipart/mixed; boundary=x", "", "--x", "", "hello"], "hello"],
    ["an unknown charset", ["Content-Type: text/plain; charset=nonsense", "", "hello"], "hello"],
    ["a type without its subtype", ["Content-Type: text", "", "hello"], "hello"],
    ["no blank line", ["hello there"], "hello there"],
    ["NULs", ["", "hel\0lo"], "hello"],
    ["Latin-1 without a label", ["", "caf\xe9 au lait"], "café au lait"],
    ["parts nested beyond all reason", nested, ""],
  ])("broken: %s", async (_, rest, text) => {
    // A date that cannot be read has to become undefined, not an invalid Date.
    const mail = await parseMail(source("Subject: kept", "From: a@example.com", "Date: never", ...rest));
    expect(mail).toMatchObject({
      subject: "kept",
      from: { address: "a@example.com" },
      text,
      date: undefined,
    });
  });

  // The first row is folded and has an id in round brackets, which is a comment and does not
  // count. One bare id is accepted, but two of them give none.
  test.each([
    ["<a@x>\r\n (b@x) <c@x>", ["<a@x>", "<c@x>"]],
    ["a@x", ["<a@x>"]],
    ["a@x b@x", []],
    ["@x", []],
  ])("the ids in %j", async (written, ids) => {
    const mail = await parseMail(
      source(`Message-ID: ${written}`, `In-Reply-To: ${written}`, `References: ${written}`, "", "x"),
    );
    // The first two headers name one mail and take the first id; the references keep all. For an
    // empty list ids[0] is undefined, which is what both fields should hold.
    expect([mail.messageId, mail.inReplyTo, mail.references]).toEqual([ids[0], ids[0], ids]);
  });

  test("no file hides its kind behind letters that run backwards", async () => {
    // The character U+202E turns the direction of what follows, so a screen would show this
    // program as "billexe.pdf". Without it the true ending is seen.
    const name = word("utf-8", Buffer.from("bill\u202efdp.exe"));
    const { attachments } = await parseMail(withFile([], ["", "x"], `filename="${name}"`));
    expect(attachments[0]?.filename).toBe("billfdp.exe");
  });

  test("a source cut inside a character keeps its charset, and nothing at all is a mail too", async () => {
    // Four characters of three bytes each make twelve, and the cut leaves eleven. The two bytes of
    // the last character are no longer valid UTF-8, which must neither change the charset nor
    // leave a replacement sign in the snippet.
    const cut = Buffer.from("Subject: x\r\n\r\n你好世界").subarray(0, -1);
    expect((await parseMail(cut, { whole: false })).snippet).toBe("你好世");
    expect(await parseMail(hex(""))).toMatchObject({ subject: "", from: { address: "" }, references: [] });
  });

  // Where several signs meet, the order counts: an address for posts beats one for leaving the
  // list, and that beats a sender who takes no replies. The second row only looks automatic:
  // "no.reply" is the end of a longer word there, and its other header says no. The last three
  // rows are automatic but stay personal.
  test.each([
    ["From: ann@example.com", "PERSONAL", false],
    ["From: arno.reply@example.com\r\nAuto-Submitted: no", "PERSONAL", false],
    ["List-Post: <mailto:l@example.com>\r\nList-Unsubscribe: <https://example.com>", "FORUMS", true],
    ["List-Unsubscribe: <https://example.com>\r\nFrom: noreply@example.com", "PROMOTIONS", true],
    ["Precedence: Bulk", "PROMOTIONS", true],
    ["Auto-Submitted: auto-replied", "UPDATES", true],
    ["From: Do_Not_Reply@example.com", "UPDATES", true],
    ["From: MAILER-DAEMON@example.com", "UPDATES", true],
    ["Return-Path: <>", "PERSONAL", true],
    ["List-Id: <l.example.com>", "PERSONAL", true],
    ["X-Auto-Response-Suppress: OOF", "PERSONAL", true],
  ])("%j is %s, automatic: %s", async (headers, category, isAutomatic) => {
    expect(await parseMail(source(headers, "", "x"))).toMatchObject({
      category: `CATEGORY_${category}`,
      isAutomatic,
    });
  });
});

describe("building", () => {
  const from = { name: "张伟", address: "zhang@example.com" };
  // The comma in the name has to be quoted in the header, or the one recipient would read back as
  // two.
  const to = [{ name: "Lee, Ann", address: "ann@example.com" }];

  test("a mail reads back as it was written, its picture a part, its blind copy unnamed", async () => {
    const picture = demoPicture("x");
    const image = `<img src="data:image/png;base64,${picture.toString("base64")}">`;
    const file = { filename: "说明.txt", mimeType: "text/plain", content: Buffer.from("a\nb") };
    // All of these addresses share one beginning, so a single search through the raw bytes can
    // show that none of them got in.
    const bcc = Array.from({ length: 8 }, (_, at) => ({ name: "", address: `hidden-${at}@example.com` }));
    const built = await buildMail({
      from,
      to,
      cc: to,
      bcc,
      subject: "周报 😀",
      html: `<p>你好 &amp; 再见</p><p>第二段</p>${image}${image}`,
      attachments: [file],
      inReplyTo: "<b@x>",
      references: ["<a@x>"],
    });
    const mail = await parseMail(built.raw);
    // The mail that is answered has to be added at the end of the references, behind those that
    // were passed in.
    expect(mail).toMatchObject({
      from,
      to,
      subject: "周报 😀",
      text: "你好 & 再见\n第二段",
      messageId: built.messageId,
      inReplyTo: "<b@x>",
      references: ["<a@x>", "<b@x>"],
      attachments: [{ inline: true, content: picture }, file],
    });
    expect(mail.html).not.toContain("data:");
    expect(built.raw.includes("hidden-")).toBe(false);
    // Only the copy for the sender names the blind recipients; the source that is sent does not.
    expect((await parseMail(built.ownCopy)).bcc).toEqual(bcc);
    // The person in "to" stands in "cc" as well and may get the mail only once.
    expect(built.recipients).toEqual([...to, ...bcc].map(({ address }) => address));
  });

  // Each row gives HTML and the plain text that has to be made from it. A blank line in a quote
  // keeps its ">" without a space behind it, a link whose text already says its address does not
  // repeat it, and tags that close what was never opened may not disturb the indent.
  test.each([
    ["a blank line", "<p>一</p><p><br></p><p>二<br><br>三</p>", "一\n\n二\n\n三"],
    ["no blank lines around it", "<p><br></p><p>&nbsp; 一</p><p><br></p>", "  一"],
    ["an indent", "<p>&nbsp; &nbsp; 一  二&nbsp; 三</p>\n<p>四</p>", "    一 二  三\n四"],
    [
      "numbers",
      '<ol start="3"><li><p>三</p><p>又</p></li><li>四</li></ol><p>后</p>',
      "3. 三\n  又\n4. 四\n后",
    ],
    ["lists in lists", "<ul><li>甲<ol><li>一</li></ol></li><li>乙</li></ul>", "• 甲\n  1. 一\n• 乙"],
    ["tasks", "<ul><li><p><span>☑ </span>好</p></li><li><p>☐ 未</p></li></ul>", "☑ 好\n☐ 未"],
    ["quotes", "<blockquote>一<br><br><blockquote>二</blockquote></blockquote>三", "> 一\n>\n> > 二\n三"],
    [
      "links",
      '<a href="https://a.cn/?x=1&amp;y=2">这里</a> <a href="https://a.cn/">a.cn</a> <a href="mailto:b@a.cn">b@a.cn</a>',
      "这里 <https://a.cn/?x=1&y=2> a.cn b@a.cn",
    ],
    ["code and a rule", "<pre><code>if (a)\n  b\n</code></pre><hr><p>后</p>", "if (a)\n  b\n---\n后"],
    ["more ends than beginnings", "</ul></blockquote><li>一</li>", "一"],
  ])("without HTML a mail still has %s", async (_, html, text) => {
    const { raw } = await buildMail({ from, to, subject: "", html });
    // The library is asked directly, so the test sees the plain text part as it was written and
    // nothing that parseMail makes of it.
    expect((await PostalMime.parse(raw)).text?.trimEnd()).toBe(text);
  });

  // The address of a link belongs in the plain text part but not in the snippet of a mail with
  // HTML, whose reader sees only the words. In a mail of plain text the reader sees the address,
  // so it stays.
  test.each([
    ["a mail with HTML", { html: '<p>请在<a href="https://a.cn/x">这里</a>确认</p>' }, "请在这里确认"],
    ["plain text", { text: "请在 <https://a.cn/x> 确认" }, "请在 <https://a.cn/x> 确认"],
  ])("of %s the list shows what its reader sees", async (_, body, snippet) => {
    const { raw } = await buildMail({ from, to, subject: "", ...body });
    expect((await digest(raw)).snippet).toBe(snippet);
  });

  test("no field brings a header of its own", async () => {
    // The line break would end the header, and the rest would become a header of its own. The same
    // text goes into each field that may come from outside.
    const trick = "x\r\nX-Smuggled: 1";
    const { raw: built } = await buildMail({
      from: { ...from, name: trick },
      to: [{ name: trick, address: "ann@example.com" }],
      subject: trick,
      text: "x",
      inReplyTo: `<${trick}>`,
      references: [`<a@x>${trick}`],
      messageId: `<${trick}>`,
      attachments: [{ filename: trick, mimeType: `text/${trick}`, contentId: trick, content: hex("00") }],
    });
    // With the flag "m" the sign "^" matches at the start of every line, so the words may remain
    // inside a line but may not begin one.
    expect(raw(built)).not.toMatch(/^X-Smuggled/m);
    // Addresses are refused and not repaired: one with a line break, two in one field, and one
    // without a domain.
    for (const address of [`ann@example.com${trick}`, "ann@example.com, eve@example.com", "ann"]) {
      await expect(buildMail({ from, to: [{ name: "", address }], subject: "" })).rejects.toThrow(
        "邮箱地址有误",
      );
    }
  });

  test("typed recipients are split at Chinese separators too, but not inside a name", () => {
    // Both separators inside the quotes belong to the name. The last entry is no address, yet it
    // is kept as typed and not dropped.
    const list = parseAddresses('"Lee, Ann；x" <ann@example.com>，123456@qq.com; 张伟 <z@example.com>、老王');
    expect(list.map(({ address }) => address)).toEqual([
      "ann@example.com",
      "123456@qq.com",
      "z@example.com",
      "老王",
    ]);
    // What formatAddress writes has to be read back unchanged, also the quoted name that holds
    // separators.
    expect(parseAddresses(list.map(formatAddress).join(", "))).toEqual(list);
  });
});

test("large files keep their bytes and their places, also inside a forwarded mail", async () => {
  // Sizes on both sides of the limit, with one or two bytes left over after division by three, so
  // both lengths of padding occur. The 400,000 bytes become 533,334 signs and two of padding;
  // three quarters of the signs are 400,000.5, rounded down to the true size.
  const files = [400_000, 10, 300_001, 300_002].map((size) => randomBytes(size));
  const part = (file: Buffer, index: number) => [
    ...(index === 3
      ? ["Content-Type: text/plain", "Content-Disposition: attachment"]
      : ["Content-Type: image/png"]),
    "Content-Transfer-Encoding: base64",
    "",
    file.toString("base64").replace(/.{76}/g, "$&\r\n"),
  ];
  // The third file lies in a forwarded mail, which findLargeFiles does not enter, so its bytes
  // take another way than those of the first.
  const parts = files.flatMap((file, index) => [
    "--b",
    ...(index === 2 ? ["Content-Type: message/rfc822", "Content-Disposition: inline", ""] : []),
    ...part(file, index),
  ]);
  const mail = await parseMail(source("Content-Type: multipart/mixed; boundary=b", "", ...parts, "--b--"));
  // Each content is looked up among the files by its bytes. One changed byte would give -1, and a
  // file in the wrong place would change the order.
  expect(mail.attachments.map(({ content }) => files.findIndex((file) => file.equals(content)))).toEqual([
    0, 1, 2, 3,
  ]);
});

test("the demonstration mailbox fills three pages and ends on its notice; other addresses get that alone", async () => {
  const mails = await demoMails("demo@demo.quorvane.test", new Date());
  const [alone, more] = await demoMails("other@demo.quorvane.test", new Date());
  expect(mails.filter(({ folder }) => folder === "inbox").length).toBeGreaterThan(110);
  // A notice that is not there becomes an empty mail, whose empty subject fails the expectation.
  for (const notice of [mails.at(-1), alone])
    expect((await parseMail(notice?.raw ?? hex(""))).subject).toContain("不会离开本机");
  expect(more).toBeUndefined();
});
