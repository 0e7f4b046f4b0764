/*
 * Runs the note HTML converters that the gallery page exposes on `window.notes` inside a real
 * browser, since they depend on its parser and DOM. The table tests hand pairs of input and
 * expected output to one helper, which sends the converter's source into the page and compares the
 * results here. The hostile-markup test puts converted output into the live document and watches
 * for calls, requests and navigation. The image test counts requests while it steps a fake clock.
 * Each test begins by loading the gallery page, because the converters exist only there.
 */
import type { Page } from "@playwright/test";
import { expect, test } from "./support/gallery";

test.beforeEach(({ page }) => page.goto("/tests/gallery/editor.html"));

type Case = [html: string, result: string];

/** Runs a converter over all cases at once and compares each result. */
async function compare(page: Page, cases: Case[], convert: (html: string) => string) {
  // A function cannot be passed to the page as an argument, so the converter travels as source
  // text and is rebuilt there. It may therefore use only its parameter and the page's globals; a
  // variable of this module would be undefined.
  const results = await page.evaluate(
    ([source, htmls]) => {
      const run = new Function(`return ${source}`)() as (html: string) => string;
      return htmls.map(run);
    },
    [convert.toString(), cases.map(([html]) => html)] as const,
  );
  // Soft expectations let the remaining cases report after one fails, and the input HTML serves as
  // the message that names the case.
  for (const [index, [html, result]] of cases.entries()) expect.soft(results[index], html).toBe(result);
}

// Blocks without content produce no Markdown, and an empty item takes no number: a list starting
// at 3 with a, an empty item, b at value 7 and c gives 3, 7 and 8. Characters that Markdown would
// read as syntax are escaped, and a code block containing three backticks gets a fence of four. In
// a link target only the closing parenthesis is encoded, as it would end the target early.
test("any HTML is written as Markdown that reads back as the same text", async ({ page }) => {
  await compare(
    page,
    [
      ["<p><br></p>", ""],
      ["<p><b>粗<br>二</b></p><p><b><br></b></p>", "**粗**\n**二**"],
      [
        "<h2><br></h2><blockquote></blockquote><div data-note-task><input type=checkbox><span></span></div>",
        "",
      ],
      ["<ul><li>a</li><ul><li>b</li></ul><li>c</li></ul>", "- a\n  - b\n- c"],
      ["<ol start=3><li>a</li><li></li><li value=7>b</li><li>c</li></ol>", "3. a\n7. b\n8. c"],
      ["<pre>one<br>two```<br></pre>", "````\none\ntwo```\n````"],
      ["<blockquote><p>p1</p><p>p2</p></blockquote>", "> p1\n> p2"],
      ["<ul><li><p>hello</p><p>world</p></li></ul>", "- hello world"],
      [
        "<table><tr><td>a|b<td><p>c</p><p>d</p></tr><tr><td>1</tr></table>",
        "| a\\|b | c<br>d |\n| --- | --- |\n| 1 |  |",
      ],
      [
        "<table><tr><td>D:\\<br>&lt;br><br><td><ul><li>c<li>d</ul></tr></table>",
        "| D:\\ <br>\\<br> | c<br>d |\n| --- | --- |",
      ],
      [
        "<p>a</p>b <i>c</i><img alt='图' src='blob:x' data-note-image-url='/uploads/a.png'>",
        "a\n\nb\n\n*c*\n\n![图](/uploads/a.png)",
      ],
      [
        "<p><a href='https://a.b/c_(d)'>a]b</a><a href='javascript:x'>c</a></p>",
        "[a\\]b](https://a.b/c_(d%29)c",
      ],
      ["<div>a<div>b</div>c</div>", "a\n\nb\n\nc"],
      ["<p>```js</p><p>a<b>2*3**4</b></p>", "\\```js\n\na**2\\*3\\*\\*4**"],
    ],
    (html) => {
      // This converter takes a node, not a string. Parsing into a separate document keeps the
      // input out of the gallery page.
      const { body } = new DOMParser().parseFromString(html, "text/html");
      return window.notes.htmlToNoteMarkdown(body);
    },
  );
});

// Typed list markers are dropped because the list draws its own, so "2.3. 二" becomes "二", but a
// number inside bold text stays. The colour #f00 is kept as rgb(255, 0, 0) while the keyword red
// is dropped. An attachment with id 0 vanishes; one with id 7 is rebuilt, its missing name taken
// from the text after the paperclip.
test("stored and pasted HTML is reduced to the elements of a note", async ({ page }) => {
  await compare(
    page,
    [
      ["<h6 class=x id=y>a<u>b</u><font color=red>c</font></h6>", "<h4>abc</h4>"],
      ["<b style='font-weight:normal'><p>a</p></b><b>c</b>", "<p>a</p><strong>c</strong>"],
      [
        "<span style='font-weight:700;color:#f00;position:fixed'>a</span>",
        '<span style="color: rgb(255, 0, 0);"><strong>a</strong></span>',
      ],
      ["<span style='color:red;text-decoration:line-through'>a</span>", "<span><s>a</s></span>"],
      [
        "<ul><li><b>1. 第一项</b></li><li>2.3. 二</li><li>· 三</li></ul>",
        "<ul><li><strong>1. 第一项</strong></li><li>二</li><li>三</li></ul>",
      ],
      ["<ol start='0'><li value=' 4 '>a</li></ol>", '<ol><li value="4">a</li></ol>'],
      ["<p>a<script>alert(1)</script><svg><text>b</text></svg><!--c--><button>d</button></p>", "<p>a</p>"],
      ["<img src=data:image/png;base64,AA><a href=ftp://x>a</a>", "a"],
      ["<span data-note-attachment-id=0>x</span><span data-note-drag-handle>⠿</span>", ""],
      [
        "<i data-note-attachment-id=7>📎 报告.pdf</i>",
        '<span contenteditable="false" data-note-attachment-id="7" data-note-attachment-name="报告.pdf" data-note-attachment-mime="" class="cloud-note-attachment">📎 报告.pdf</span>',
      ],
      [
        "<p data-note-task><label><input type=checkbox checked><em>a</em></label></p>",
        '<div data-note-task="true"><input type="checkbox" contenteditable="false" checked=""><span><em>a</em></span></div>',
      ],
      ["<pre>\n\na</pre>", "<pre>\n\na</pre>"],
    ],
    (html) => window.notes.normaliseEditorHtml(html),
  );
});

test("stored HTML is made safe and takes the current editor's form", async ({ page }) => {
  // Builds one list per task, so neighbouring old task blocks are expected as two separate lists,
  // not as one list with two items.
  const task = (checked: boolean, text: string) =>
    `<ul data-type="taskList"><li data-type="taskItem" data-checked="${checked}"><div><p>${text}</p></div></li></ul>`;
  // Numeric styles are kept only within limits: a font size of 96.5px stays and 7px goes, a line
  // height of 1.5 stays and 2.5 goes. A colour is also dropped when it is marked important or sits
  // on a table cell.
  await compare(
    page,
    [
      [
        "<div data-note-task='true'><span data-note-drag-handle>⠿</span><input type=checkbox checked><span>a <b>b</b></span></div><div data-note-task='true'><input type=checkbox><span>c</span></div>",
        task(true, "a <b>b</b>") + task(false, "c"),
      ],
      [
        "<img class=x src='http://h/api/notes/images/a.png' data-note-image-url='/uploads/a.png' alt='图'>",
        '<img src="/uploads/a.png" alt="图">',
      ],
      [
        "<span style='color:#f00;font-size:14px'>a</span>",
        '<span style="color: rgb(255, 0, 0); font-size: 14px">a</span>',
      ],
      [
        "<span style='color:red'>a</span><span style='color:#f00 !important'>b</span>",
        "<span>a</span><span>b</span>",
      ],
      [
        "<p style='text-align:center;line-height:1.5'>a</p><p style='line-height:2.5'>b</p>",
        '<p style="text-align: center; line-height: 1.5">a</p><p>b</p>',
      ],
      [
        "<span style='font-size:7px'>a</span><span style='font-size:96.5px'>b</span>",
        '<span>a</span><span style="font-size: 96.5px">b</span>',
      ],
      [
        "<table style='min-width: 320px'><tbody><tr><td style='color:#f00'>a</td></tr></tbody></table>",
        '<table style="min-width: 320px"><tbody><tr><td>a</td></tr></tbody></table>',
      ],
      [
        "<span contenteditable=false data-note-attachment-id=1 data-note-attachment-name=a class=c>📎 a</span><a href='/x' target=_blank rel=noreferrer>b</a><ol start=3><li value=5>c</li></ol>",
        '<span contenteditable="false" data-note-attachment-id="1" data-note-attachment-name="a">📎 a</span><a href="/x" target="_blank" rel="noreferrer">b</a><ol start="3"><li value="5">c</li></ol>',
      ],
    ],
    (html) => window.notes.sanitizeLegacyNoteHtml(html),
  );
});

/**
 * Each entry either calls the global `hit` or points at evil.example, the two things the test can
 * notice. The id `go` marks what has to be clicked before anything would happen. A new entry must
 * follow the same scheme, or it would pass without testing anything.
 */
const HOSTILE = [
  "<img src=x onerror=hit()>",
  "<img src='https://a.b/x.png' OnLoad=hit() onerror=hit()>",
  "<script>hit()</script><svg><script>hit()</script></svg><svg onload=hit()>",
  "<a href='javascript:hit()' id=go>x</a><a href=' java&#10;script:hit()' id=go>x</a>",
  "<iframe srcdoc='<script>parent.hit()</script>'></iframe><object data='javascript:hit()'></object>",
  "a<base href='https://evil.example/'><meta http-equiv=refresh content='0;url=https://evil.example/'>",
  "<link rel=stylesheet href='https://evil.example/x.css'><style>@import 'https://evil.example/y.css'</style>",
  "<math><mtext><table><mglyph><style><!--</style><img title='--&gt;&lt;img src=1 onerror=hit()&gt;'>",
  "<noscript><p title='</noscript><img src=x onerror=hit()>'></noscript>",
  "<form action='javascript:hit()'><button id=go>x</button></form><button formaction='javascript:hit()' id=go>",
  "<template><img src=x onerror=hit()></template><xmp><img src=x onerror=hit()></xmp>",
  "<svg><a xlink:href='javascript:hit()'><text id=go>x</text></a></svg>",
  "<details open ontoggle=hit()>x</details><video><source onerror=hit()></video>",
  "<img data-note-image-url='javascript:hit()' src=x onerror=hit()>",
  "<span data-note-attachment-id=1 data-note-attachment-name='<img src=x onerror=hit()>'></span>",
  '[a](javascript:hit()) ![a](x" onerror=hit()) <img src=x onerror=hit()>',
];

test("hostile HTML runs nothing and asks for nothing", async ({ page }) => {
  const foreign: string[] = [];
  await page.route("https://evil.example/**", (route) => {
    // Recorded before it is aborted, so a mere attempt to reach the host counts.
    foreign.push(route.request().url());
    return route.abort();
  });
  // Answering 404 makes the image fail, so that a surviving onerror handler would fire.
  await page.route("https://a.b/**", (route) => route.fulfill({ status: 404 }));
  const hits = await page.evaluate(async (hostile) => {
    const hits: string[] = [];
    const { markdownToHtml, normaliseEditorHtml, normaliseEditorNodes, sanitizeLegacyNoteHtml } =
      window.notes;
    for (const html of hostile) {
      // Replaced for every entry, so that a hit is reported as the HTML that caused it.
      Object.assign(window, { hit: () => hits.push(html) });
      const container = document.createElement("div");
      // The container has to be in the document, as frames do not load in a detached tree.
      document.body.append(container);
      for (const clean of [sanitizeLegacyNoteHtml, normaliseEditorHtml, markdownToHtml]) {
        container.innerHTML = clean(html);
        // Script links and form actions do nothing until they are activated, hence the clicks.
        for (const element of container.querySelectorAll<HTMLElement>("#go, a, button")) element.click();
        // Load and error handlers run in later tasks. Without the pause they could fire after the
        // content was replaced, or be charged to the next entry.
        await new Promise((resolve) => setTimeout(resolve, 30));
      }
      // This variant returns nodes, which go in directly without being written out and parsed
      // again.
      container.replaceChildren(...normaliseEditorNodes(html));
      await new Promise((resolve) => setTimeout(resolve, 30));
      container.remove();
    }
    return hits;
  }, HOSTILE);
  expect(hits).toEqual([]);
  expect(foreign).toEqual([]);
  // Catches an entry that led the page elsewhere without calling `hit`.
  expect(page.url()).toContain("/tests/gallery/editor.html");
});

test("an uploaded image that does not load is fetched with the token, then tried three times more", async ({
  page,
}) => {
  const requests: { url: string; token?: string }[] = [];
  // Every request is refused, so the loader has to go through all its attempts.
  await page.route("**/api/notes/images/**", (route) => {
    const request = route.request();
    requests.push({ url: request.url().replace(/^.*images\//, ""), token: request.headers().authorization });
    return route.fulfill({ status: 401 });
  });
  await page.clock.install({ time: 0 });
  // From here on the page's timers advance only through `runFor`, which makes the delays exact.
  await page.clock.pauseAt(1000);
  await page.evaluate(() => {
    localStorage.setItem("token", "t1");
    const image = new Image();
    document.body.append(image);
    window.notes.attachNoteImage(image, "/uploads/a.png");
    image.addEventListener("error", () => window.calls.push(["error"]));
  });
  const failures = () => page.evaluate(() => window.calls.length);
  // Three requests but two error events: the plain image load fails, the fetch with the token
  // fails without an event on the image, and the second plain load fails again.
  await expect.poll(failures).toBe(2);
  expect(requests.map(({ token }) => token)).toEqual([undefined, "Bearer t1", undefined]);

  for (const [retry, delay] of [300, 900, 1800].entries()) {
    // Stops 50 ms short of the delay to show that nothing is sent early, then goes 50 ms past it.
    // For the first retry that means 250 ms with three requests, then 350 ms with the fourth.
    await page.clock.runFor(delay - 50);
    expect(requests).toHaveLength(3 + retry);
    await page.clock.runFor(100);
    await expect.poll(failures).toBe(3 + retry);
    // The query gives each retry an address of its own, so the browser cannot simply reuse the
    // failed load.
    expect(requests.at(-1)?.url).toMatch(/^a\.png\?retry=\d+$/);
  }
  // Ten more seconds bring no seventh request: three at the start and three retries are all.
  await page.clock.runFor(10_000);
  expect(requests).toHaveLength(6);
});
