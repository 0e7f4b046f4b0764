/*
 * Checks what files and pasted links turn into, from raw bytes to the finished text, title and
 * warning. Documents are built in memory, and web pages come from a local HTTP server to which two
 * example hosts are mapped. The readers run inside the test process, since readApart is replaced
 * by a direct call. The server has to listen before a link is pasted, because its port is known
 * only then.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { gzipSync } from "node:zlib";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { docxOf, inGbk, pdfOf } from "../../../tests/support/documents";
import { portsOfTestHosts } from "../../core/outbound";
import { readArticle } from "./readArticle";
import { readDocx } from "./readDocx";
import { readFile } from "./readFile";
import type { Format, Reader } from "./reading";
import { readPasted } from "./readPasted";
import { readPdf } from "./readPdf";

// What is found in a file does not depend on the process that reads it.
vi.mock("./readApart", () => ({
  // The user and the options, such as the seconds that readPasted allows, have no effect here.
  async readApart(_user: number, format: Format, bytes: Buffer) {
    const readers: Record<Format, Reader> = { pdf: readPdf, docx: readDocx, html: readArticle };
    return readers[format](bytes);
  },
}));

/**
 * Six characters seven times make 42, cut to 40. In the PDF case below, a line this long is joined
 * to the next one, even over a page break, while a short line ends its paragraph.
 */
const FULL_LINE = "模块按需加载".repeat(7).slice(0, 40);

test.each<[string, () => Buffer | Promise<Buffer>, object]>([
  [
    "手册.pdf",
    () =>
      pdfOf([
        ["# 第一章 加载", FULL_LINE, "到此为止。", "两 端 对 齐 的 一 行", FULL_LINE],
        ["接到下一页。"],
        [],
      ]),
    {
      text: `## 第一章 加载\n\n${FULL_LINE}到此为止。\n\n两端对齐的一行\n\n${FULL_LINE}接到下一页。`,
      warning: expect.stringContaining("有 1 页没有文字层"),
    },
  ],
  [
    "脚本.pdf",
    () => pdfOf([["1.1 备份", "运行：", "$ # all", "$ ls"]], { title: "备份" }),
    { text: "## 1.1 备份\n\n运行：\n\n```\n# all\nls\n```" },
  ],
  [
    "方案.DOCX",
    () =>
      docxOf([
        "# 目标",
        "第一段。",
        "第二段。",
        [
          ["项目", "预算"],
          ["调研", "三万"],
        ],
      ]),
    { text: "# 目标\n\n第一段。\n\n第二段。\n\n| 项目 | 预算 |\n| --- | --- |\n| 调研 | 三万 |" },
  ],
  ["名单.csv", () => inGbk("姓名,城市\r\n张三,杭州"), { text: "姓名,城市\n张三,杭州" }],
  ["记事本.txt", () => Buffer.from("\ufeff你好", "utf16le"), { text: "你好" }],
  ["笔记.md", () => Buffer.from("\ufeff# 标题"), { text: "# 标题" }],
])("%s gives its real text", async (name, make, reading) => {
  // toEqual takes an undefined warning for a missing one, so the cases without a warning also
  // prove that there is none.
  expect(await readFile(0, name, await make())).toEqual(reading);
});

// Several cases lie just past a limit: 1001 pages where 1000 are allowed, and 2,000,001 letters
// where the message names two million. The second page of the scan has only the digit 2, which
// doesn't count as a word.
test.each<[string, () => Buffer, string]>([
  ["扫描.pdf", () => pdfOf([[], ["2"]]), "扫描件"],
  ["加密.pdf", () => pdfOf([["机密"]], { locked: true }), "密码"],
  ["太厚.pdf", () => pdfOf(Array.from({ length: 1001 }, () => [])), "1000 页"],
  ["程序.txt", () => Buffer.from([0x4d, 0x5a, 0, 0, 1]), "损坏"],
  ["太长.txt", () => Buffer.alloc(2_000_001, "a"), "200 万字"],
  ["空白.md", () => Buffer.from(" \n"), "没有可读取的文字"],
  ["照片.png", () => Buffer.alloc(8), "图片"],
])("%s gives none, and says why", async (name, make, reason) => {
  expect(await readFile(0, name, make())).toEqual({ text: "", warning: expect.stringContaining(reason) });
});

/**
 * 32 characters ten times make 320, which is more than MOST_SHARED in readPasted. The last case of
 * the pasted texts relies on that.
 */
const PARAGRAPH = "间隔重复的要点，是在快要忘记的时候再看一遍，而不是一次看很多遍。".repeat(10);
/**
 * The charset stands only in the page's meta tag, as the server's header names none. The article
 * is hidden by its style and must be found all the same, while the navigation and the footer must
 * not turn up in the text.
 */
const ARTICLE = `<html><head><meta charset="gb2312"><title>怎样记得更牢</title></head><body>
  <nav><a href="/">首页</a></nav>
  <div style="visibility: hidden"><h2>方法</h2><p>${PARAGRAPH}</p><p>${PARAGRAPH}</p>
    <ul><li>当天</li><li>第三天</li></ul><pre>a = 1\n  b = 2</pre></div>
  <footer>版权所有</footer></body></html>`;

/**
 * The packed page is 6 MiB of zeros, which gzip shrinks to a few kilobytes. It goes over the 5 MB
 * limit only if the unpacked bytes are counted.
 */
const site = createServer(({ url = "", headers }, response) => {
  // "/short2" leads to "/short1" and that to "/short0", which has the article, so the number is
  // the count of redirects. Other paths give NaN, which is not above 0, and fall through to the
  // later branches.
  const hops = Number(url.replace("/short", ""));
  const to = url === "/inward" ? "http://169.254.169.254/" : hops > 0 && `/short${hops - 1}`;
  const html = { "Content-Type": "text/html" };
  // Some sites send away whoever gives a library's name, or a browser's.
  if (!headers["user-agent"]?.startsWith("Quorvane")) response.writeHead(403).end();
  else if (to) response.writeHead(302, { Location: to }).end();
  else if (url === "/short0") response.writeHead(200, html).end(inGbk(ARTICLE));
  else if (url === "/guarded" || url === "/")
    response.writeHead(200, html).end(inGbk("<h2>环境异常</h2><a>去验证</a>"));
  else if (url !== "/packed") response.writeHead(401).end();
  else
    response.writeHead(200, { ...html, "Content-Encoding": "gzip" }).end(gzipSync(Buffer.alloc(6 * 2 ** 20)));
});
beforeAll(async () => {
  // Port 0 lets the system pick a free one, so the hosts can be mapped only after listening has
  // begun.
  await new Promise<void>((resolve) => site.listen(0, "127.0.0.1", resolve));
  for (const host of ["blog.example.com", "www.example.com"])
    portsOfTestHosts.set(host, (site.address() as AddressInfo).port);
});
afterAll(() => void site.close());

const paste = (input: string) => readPasted(0, input, new AbortController().signal);

test.each([1, 10])(
  "a shared link gives its article over %d redirects, without what stands around it",
  async (hops) => {
    // The full-width comma after the link ends it, as LINK stops at such signs.
    expect(await paste(`推荐：https://blog.example.com/short${hops}，写得很好`)).toEqual({
      source_title: "怎样记得更牢",
      source_content: `## 方法\n\n${PARAGRAPH}\n\n${PARAGRAPH}\n\n- 当天\n- 第三天\n\n\`\`\`\na = 1\n  b = 2\n\`\`\``,
      source_url: `https://blog.example.com/short${hops}`,
    });
  },
);

test.each(["https://blog.example.com/guarded", "blog.example.com/guarded", "www.example.com"])(
  "the page behind %s is kept, though it has few words and may be a notice",
  async (address) => {
    expect(await paste(address)).toMatchObject({
      source_content: "## 环境异常\n\n去验证",
      source_url: expect.stringMatching(`^https://${address.replace("https://", "")}$`),
      warning: expect.stringContaining("登录或验证"),
    });
  },
);

// Words around the link make readPasted keep the paste when the page is refused, whatever the
// status. Ten redirects work above and eleven fail here. The last text is too long to count as a
// shared link, so its page isn't fetched and there is no warning.
test.each([
  ["值得一读。可惜没有链接。", undefined],
  ["值得一读。 https://blog.example.com/members", expect.stringContaining("状态 401")],
  ["值得一读。 https://blog.example.com/short11", expect.stringContaining("跳转过多")],
  ["值得一读。 https://blog.example.com/packed", expect.stringContaining("5 MB")],
  ["值得一读。在 http://192.168.1.1 登录路由器。", expect.stringContaining("内网")],
  [`值得一读。${PARAGRAPH}详见 https://blog.example.com/short1。`, undefined],
])("%s stays as it was pasted", async (input, warning) => {
  const parsed = await paste(input);
  expect([parsed.source_title, parsed.source_content, parsed.warning]).toEqual(["值得一读", input, warning]);
});

// The first two have a slash after a dotted name, but the Chinese characters behind it rule out an
// address. The third has neither a slash after the host nor www in front.
test.each(["Node.js/React对比：先看生态", "package.json/tsconfig.json两个文件", "blog.example.com 值得一读"])(
  "%s has no address",
  async (text) => {
    expect(await paste(text)).toEqual({ source_title: text, source_content: text, source_url: "" });
  },
);

// A link alone leaves no other material to keep, so a refusal with status 400 is thrown on to the
// caller. The second link shows that the target of a redirect is checked as well.
test.each(["http://127.0.0.1:1/", "https://blog.example.com/inward"])("%s is refused", async (link) => {
  await expect(paste(link)).rejects.toMatchObject({ status: 400, message: "不能访问本机或内网地址" });
});
