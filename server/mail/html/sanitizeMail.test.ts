/*
 * Feeds pieces of mail HTML to sanitizeMail, mostly through markPictures, and checks the string
 * that comes out. The cases cover what must vanish, what must stay as written, how remote and
 * embedded pictures are replaced, and how oversized or broken input ends. Many expectations
 * compare exact output, so a change in attribute order or spacing fails them too.
 */
import { expect, test } from "vitest";
import { embeddedPictures } from "../mime/withInlinePictures";
import { demoPicture } from "../servers/demo-pictures";
import { markPictures } from "./markPictures";
import { sanitizeMail } from "./sanitizeMail";

const marked = (html: string) => markPictures(html);
const style = (css: string) => `<style>${css}</style>`;
/**
 * The attribute stands in single quotes, so the CSS given here may hold double quotes but no
 * single ones.
 */
const styled = (css: string) => `<p style='${css}'></p>`;

// Whatever would run, load or reach out is called "evil".
test.each([
  "<script>evil()</script><SCRIPT SRC=//evil.test></SCRIPT>",
  '<img src=x onerror="evil()"><details open ontoggle=evil()><body onload=evil()>',
  '<a href="javascript:evil()"></a><a href=" jav&#x09;ascript:evil()"></a><a href="data:text/html,evil"></a>',
  '<a href="/api/evil"></a><a href="//evil.test"></a><a href="#/evil"></a><a ping="https://evil.test"></a>',
  '<svg><script>evil()</script><image href="https://evil.test"/><style>@import "//evil.test"</style></svg>',
  "<math><mtext><table><mglyph><style><img src=x onerror=evil()>",
  '<noscript><p title="</noscript>"><img src=x onerror=evil()>',
  "<xmp><img src=x onerror=evil()></xmp><textarea></textarea><img src=x onerror=evil()>",
  '<iframe src="https://evil.test" srcdoc="evil"></iframe><object data="https://evil.test"></object><embed src=//evil.test>',
  '<form action="https://evil.test"><input type=image src="https://evil.test"><button formaction=//evil.test></form>',
  '<video poster="https://evil.test"><source src="https://evil.test"></video><audio src="https://evil.test"></audio>',
  '<link rel=stylesheet href="https://evil.test"><base href="https://evil.test"><meta http-equiv=refresh content="0;url=//evil.test">',
  '<picture><source srcset="https://evil.test"><img srcset="https://evil.test 2x" lowsrc=//evil.test name=evil></picture>',
  '<img src="/api/evil"><img src="//evil.test/a"><img src="file:///evil"><img src="data:image/svg+xml;base64,evil">',
  '<image src="https://evil.test"><!--[if mso]><v:fill src="https://evil.test"/><![endif]-->',
  '<img data-mail-image-token="evil"><p data-mail-background-token="evil" data-mail-vml-token="evil">',
  style(
    '@import "https://evil.test"; @\\69mport url(//evil.test); @font-face{font-family:a;src:url(https://evil.test)}',
  ),
  style("@supports (color:red){a{color:evil}} @keyframes evil{} @namespace evil url(x); a{b{color:evil}}"),
  style(
    ":host{color:evil} :\\68ost(.a){color:evil} :is(:HOST){color:evil} :host-context(a){color:evil} &{color:evil}",
  ),
  style("@media all{@import 'https://evil.test';:host{color:evil}}"),
  styled('background:image-set("https://evil.test" 1x);background:-webkit-image-set("https://evil.test" 1x)'),
  styled(
    'background:u\\72l(https://evil.test);background:\\75rl("https://evil.test");background:src("https://evil.test")',
  ),
  styled("background:url(javascript:evil());background:url(/evil);width:expression(evil())"),
  styled("--a:url(https://evil.test);background:var(--evil);content:attr(evil)"),
  styled("cursor:url(https://evil.test),auto;behavior:url(https://evil.test);mask:url(https://evil.test)"),
  styled(
    'background:url(https://evil.test/a b);b\\61 ckground:url(https://evil.test);background:linear-gradient(image("evil"))',
  ),
  '<body bgcolor="red;background:image-set(&quot;https://evil.test&quot; 1x)">',
])("nothing is left of %s", (html) => {
  expect(marked(html).html).not.toMatch(/evil/i);
  // markPictures puts a hash in place of an address, which would hide a picture that was let
  // through from the check above. Here the address itself is handed back, so it would show.
  expect(sanitizeMail(html, { remotePicture: (address) => ({ address }) })).not.toMatch(/evil/i);
});

test("nothing in a style sheet ends its element", () => {
  const { html } = marked(
    style('a{content:"\\3c/style\\3e\\3cimg src=x onerror=f()\\3e"} [b="\\3c/style\\3e"]{color:red}'),
  );
  // The two are the tags of the style element itself. The cleaner writes a "<" inside the sheet as
  // the escape \3c, so the strings in it can't add a third.
  expect(html.match(/</g)).toHaveLength(2);
});

test("layout, colours and links stay", () => {
  const css =
    ".a>b:hover{color:rgb(1,2,3)!important;overflow:hidden}@media screen and (max-width:480px){.a{width:calc(100% - 2px)}}";
  const table =
    '<table class="a" width="600" bgcolor="#fff"><tr><td style="font-family:&quot;微软雅黑&quot;">a &lt; b</td></tr></table>';
  const { html } = marked(
    `<html><head><title>T</title>${style(css)}</head><body bgcolor="#eee">${table}<a href="https://example.com/?a&b" target=_top>c</a></body></html>`,
  );
  // The sheet comes through letter for letter, the title is gone, and the body's bgcolor lives on
  // as the style of a div around the content.
  expect(html).toContain(`${style(css)}<div style="background-color:#eee">${table}`);
  expect(html).toContain(
    '<a href="https://example.com/?a&amp;b" target="_blank" rel="noopener noreferrer">c</a>',
  );
});

// Each length has another sign at its end.
test.each([0, 1, 2, 3, 4, 5, 6, 7])(
  "a long address may break, but no escaped sign and no price: %i",
  (length) => {
    // Counting an escaped sign as one, the closing &gt; is the 62nd sign at length 0 and the 69th
    // at length 7. It so falls once on every place within a run of eight.
    const address = `https://example.com/?${"a=1&amp;b=2&amp;".repeat(5)}${"c".repeat(length)}&gt;`;
    const { html } = marked(`<p title="${address}">￥1,288,000.00 ${address}</p>`);
    // Taking the breaks out must give back the input: nothing but <wbr> was added.
    expect(html.replaceAll("<wbr>", "")).toBe(`<p title="${address}">￥1,288,000.00 ${address}</p>`);
    // The paragraph's tags go first, and the title with them, so that only the visible text is
    // split.
    const [price, ...pieces] = html.replace(/<\/?p.*?>/g, "").split(/ |<wbr>/);
    // With 13 signs the price is longer than a piece of the address may be, and still stays whole.
    expect(price).toBe("￥1,288,000.00");
    // One to eight signs, where &amp; or &gt; counts as one; half of an escape, with a lone "&" or
    // ";", doesn't match.
    for (const piece of pieces) expect(piece).toMatch(/^(&(amp|gt);|[^&;]){1,8}$/);
  },
);

test("every remote picture becomes a mark, one token for one address", () => {
  const [a, b] = ["https://example.com/a.png?x=1", "http://example.com/b.png"];
  // Each address stands in two places, once in CSS and once in an attribute, yet the count below
  // is 2.
  const mail = `${style(`.c{background:#fff URL("${b}") no-repeat}`)}<img src=" ${a}"><td background="${b}"></td>${styled(`background-image:url(${a})`)}`;
  const { html, addresses, count } = marked(mail);
  // Turned round, from address to token, to look up which mark each place should carry.
  const token = Object.fromEntries([...addresses].map(([key, address]) => [address, key]));
  expect([count, html.includes("example.com")]).toEqual([2, false]);
  expect(html).toContain(`<img data-mail-image-token="${token[a]}" />`);
  expect(html).toContain(`<td data-mail-background-token="${token[b]}">`);
  expect(html).toContain(`background-image:var(--mail-image-${token[a]},none)`);
  // Only the url gives way to the variable; the colour and the repeat around it stay. Until the
  // variable is set, its fallback `none` shows no picture.
  expect(html).toContain(`#fff var(--mail-image-${token[b]},none) no-repeat`);
  // With undefined for an answer, neither the address nor a mark is left.
  expect(sanitizeMail(mail, { remotePicture: () => undefined })).not.toMatch(/example|mail-image/);

  const many = marked(
    Array.from({ length: 130 }, (_, at) => `<img src="https://example.com/${at}">`).join(""),
  );
  // The first 100 addresses get tokens. The other 30 are withheld but still counted: 100 + 30 =
  // 130.
  expect([many.addresses.size, many.count]).toEqual([100, 130]);
});

test("a part of the mail is shown only if it really is a raster picture", () => {
  const part = (contentId: string, content: Buffer) => ({
    filename: "",
    mimeType: "image/png",
    contentId,
    content,
  });
  // Both parts claim to be image/png; the second holds SVG, so its img below loses the src. The
  // %40 in the first cid has to be decoded to find a@x.
  const attachments = [part("a@x", demoPicture("a")), part("b@x", Buffer.from("<svg onload=f()>"))];
  const html = sanitizeMail('<img src="cid:a%40x"><img src="cid:b@x">', {
    embeddedPicture: embeddedPictures(attachments),
    remotePicture: () => undefined,
  });
  expect(html).toBe(`<img src="data:image/png;base64,${demoPicture("a").toString("base64")}" /><img />`);
});

test("endless nesting, or elements without end, show the text", () => {
  expect(marked(`${"<b></b>".repeat(60_000)}正文`).html).toBe('<div style="white-space:pre-wrap">正文</div>');
  // The escaped &lt;b&gt; is text, and must come out escaped again rather than as a tag.
  expect(marked(`${"<div>".repeat(200_000)}正文 &lt;b&gt;`).html).toBe(
    '<div style="white-space:pre-wrap">正文 &lt;b&gt;</div>',
  );
  // Deep nesting within CSS costs no more than that CSS; the text behind it is still there.
  expect(
    marked(`${style("@media all{".repeat(20_000))}${styled(`width:${"calc(".repeat(20_000)}`)}正文`).html,
  ).toContain("正文");
});

test("a few faults cost a style sheet those rules; one made of faults is given up", () => {
  const withFaults = (count: number) => marked(style(`b{color:red}${"a{:}".repeat(count)}`)).html;
  // Three faults are within the 400 that the cleaner allows one mail. 500 are not, and then the
  // good rule in front goes too, along with its style element.
  expect([withFaults(3).includes("b{color:red}"), withFaults(500)]).toEqual([true, ""]);
});

/**
 * Below the 500,000 characters that one piece of CSS may have, so what is tested is the sum over
 * the mail.
 */
const long = " ".repeat(450_000);
const times = (count: number, piece: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => piece(at)).join("");
// Ten different pieces pass the shared limit of 2,000,000 at the fifth: 5 × 450,000 = 2,250,000,
// and the last sheet is dropped. One repeated style is cleaned once and then remembered, so it
// counts once. A picture address of over 1,000 characters is taken off the sum again.
test.each([
  ["style sheets without end", false, times(10, () => style(`a{color:red}${long}`))],
  ["styles without end", false, times(10, (at) => styled(`width:${at}px;${long}`))],
  ["one style again and again", true, times(10, () => styled(`width:1px;${long}`))],
  [
    "pictures in styles",
    true,
    times(10, (at) => styled(`width:${at}px;background:url(data:image/png;base64,${"A".repeat(450_000)})`)),
  ],
])("behind %s the last style sheet counts: %s", (_, counts, before) => {
  expect(marked(before + style("b{color:blue}")).html.includes("b{color:blue}")).toBe(counts);
});
