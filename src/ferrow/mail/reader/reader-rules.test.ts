/*
 * Checks the reader's rules through their plain functions, without rendering a component:
 * unsubscribing, attachments, legible colors, drafts, recipients, printing, notes and open timing.
 * Clocks, fetch, toasts and animation frames are replaced where a rule depends on them, and put
 * back after each test. Many inputs are chosen to sit just beside a limit, so a changed
 * expectation usually means a changed rule.
 */
import type { MailMessage, ThreadNote } from "common/webmail";
import JSZip from "jszip";
import { toast } from "sonner";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { contrast, parseColor } from "@/core/markdown/colors";
import { canOpenInWindow } from "./attachments/attachment-files";
import { zipAttachments } from "./attachments/attachments-zip";
import { legibleOn } from "./body/legible-colors";
import { groupDraftsByAnchor } from "./drafts/draft-rules";
import { recipientsLine } from "./message/recipient-texts";
import { formatRelativeTime, groupNotes, reorderNotes } from "./notes/note-rules";
import {
  markThreadOpenData,
  markThreadOpenFromUrl,
  markThreadOpenPainted,
  markThreadOpenStart,
} from "./open-timing";
import { printDocument } from "./print/printDocument";
import { parseListUnsubscribe } from "./unsubscribing";

/**
 * The cast hides that most fields are missing. The lists are there because code such as
 * printDocument maps over them unasked.
 */
const mail = (fields: Partial<MailMessage>) =>
  ({
    sender: { email: "a@x" },
    to: [],
    cc: [],
    bcc: [],
    tags: [],
    attachments: [],
    ...fields,
  }) as MailMessage;

// Spies, globals, variables and the clock are shared by the whole file, so one left behind would
// change the tests that follow.
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

// In turn: a comma within an address does not split it, and one-click wins over a mailto that
// comes first; a folded line is joined; "+" stays a plus while percent codes are decoded; an
// unusable scheme is passed over for the next way; and with no usable way there is no result.
test.each([
  [
    "<mailto:a@x>, <https://x.cn/u?a=1,2>",
    "List-Unsubscribe=One-Click",
    { type: "post", url: "https://x.cn/u?a=1,2" },
  ],
  ["<https://x.cn/\r\n u>, <mailto:a@x>", undefined, { type: "get", url: "https://x.cn/u" }],
  [
    "<mailto:off+7@x?Subject=%E9%80%80+1>",
    "List-Unsubscribe=One-Click",
    { emailAddress: "off+7@x", subject: "退+1" },
  ],
  ["<javascript:alert(1)>, <mailto:a@x>", undefined, { type: "email", subject: "" }],
  ["<data:text/html,x>, <mailto:>, </ferrow/api>", "List-Unsubscribe=One-Click", undefined],
])("the way out of a list that names %s", (listUnsubscribe, listUnsubscribePost, expected) => {
  // An expected undefined passes through "&&" and is compared as such.
  expect(parseListUnsubscribe({ listUnsubscribe, listUnsubscribePost })).toEqual(
    expected && expect.objectContaining(expected),
  );
});

test("only what cannot run script opens in a window", () => {
  const harmless = ["image/PNG", "application/pdf", "text/plain", "video/mp4"];
  const others = [
    "text/html",
    "image/svg+xml",
    "application/xhtml+xml",
    "video/a+xml",
    "text/plain,text/html",
    "",
  ];
  // The filter keeps the order, so one comparison covers both what is let through and what is not.
  // "image/PNG" shows that case does not matter.
  expect([...harmless, ...others].filter(canOpenInWindow)).toEqual(harmless);
});

test("an archive keeps files of one name apart, inside its folder, and says which one is missing", async () => {
  // This moment is 23:30 UTC on the day before. The date expected further down reads 07:30Z
  // because it is the local clock's time, merely labelled as UTC.
  vi.stubEnv("TZ", "Asia/Shanghai");
  vi.setSystemTime("2026-12-30T07:30:00+08:00");
  vi.spyOn(console, "error").mockImplementation(() => {});
  const told = vi.spyOn(toast, "error");
  // Only the second file, with the id "1/1", is answered with 404.
  vi.stubGlobal(
    "fetch",
    async (address: string) => new Response("x", { status: address.endsWith("1/1") ? 404 : 200 }),
  );
  onTestFinished(() => void vi.unstubAllGlobals());
  const files = ["报告.pdf", "没了.pdf", "报告.PDF", "../../a.sh", "..", "Re: 报价?.eml"].map(
    (filename, index) => ({
      filename,
      attachmentId: `1/${index}`,
    }),
  );
  const archive = await JSZip.loadAsync(await (await zipAttachments(files)).arrayBuffer());
  // The second report differs only in the case of its ending and still gets a number, as some file
  // systems would take both for one file. Slashes, colons and question marks become underscores,
  // and a name of dots alone is replaced.
  expect(Object.keys(archive.files)).toEqual([
    "报告.pdf",
    "报告 (2).PDF",
    ".._.._a.sh",
    "attachment",
    "Re_ 报价_.eml",
  ]);
  // The time on the user's clock, which is all that an archive holds.
  expect(archive.files["报告.pdf"]?.date.toJSON()).toBe("2026-12-30T07:30:00.000Z");
  // One toast names the one file that failed. Where nothing at all could be fetched, as with the
  // slice below, the call rejects instead of giving an empty archive.
  expect(told.mock.calls).toMatchObject([[expect.any(String), { description: "没了.pdf" }]]);
  await expect(zipAttachments(files.slice(1, 2))).rejects.toThrow();
});

test.each([
  ["rgb(23, 24, 29)", "rgb(51, 51, 51)", true],
  ["rgb(23, 24, 29)", "rgb(0, 0, 200)", true],
  ["rgb(23, 24, 29)", "rgb(102, 102, 102)", true],
  ["rgb(255, 255, 255)", "rgb(233, 234, 240)", true],
  ["rgb(255, 255, 255)", "rgb(120, 120, 120)", false],
  ["rgb(7, 193, 96)", "rgb(255, 255, 255)", false],
  ["rgb(7, 193, 96)", "rgb(233, 234, 240)", true],
  ["rgb(255, 224, 138)", "rgb(255, 255, 255)", true],
  ["rgb(255, 255, 255)", "rgba(0, 0, 0, 0)", false],
])("on %s a text in %s is changed: %s", (behind, text, isChanged) => {
  const better = legibleOn(parseColor(behind), parseColor(text));
  // An unchanged color gives undefined. A changed one must also reach a contrast of 4.5, else this
  // is false and matches neither expectation.
  expect(better && contrast(better, parseColor(behind)) >= 4.5).toBe(isChanged || undefined);
});

test("the recipients' line says who a mail went to", () => {
  const to = ["123456@qq.com", "b@x", "c@x", "d@x"].map((email) => ({ email }));
  const one = mail({ to: to.slice(0, 1) });
  // Three addresses are written out and the rest are counted: four recipients give "+1 others".
  expect(recipientsLine(mail({ to }), "inbox")).toBe("123456@qq.com, b@x, c@x, +1 others");
  expect(recipientsLine(one, "inbox", "me@x")).toBe("You");
  // The sender is a@x by default, so "A@x" makes this the user's own mail, whatever the case, and
  // the recipient is named as in the sent folder.
  expect([recipientsLine(one, "sent"), recipientsLine(one, "inbox", "A@x")]).toEqual([
    "123456@qq.com",
    "123456@qq.com",
  ]);
});

test("a draft hangs under the message that it answers, else under the last", () => {
  const messages = [
    mail({ id: "1", messageId: "" }),
    mail({ id: "2", messageId: "<B@x>" }),
    mail({ id: "3" }),
  ];
  // The first and last draft find message 2 despite other case and missing brackets. The empty
  // reference must not match message 1, whose own id is empty; like the unknown one it goes to the
  // last message.
  const drafts = ["<b@x>", "", "<gone@x>", "b@x"].map((inReplyTo) => mail({ inReplyTo }));
  expect([...groupDraftsByAnchor(messages, drafts)]).toEqual([
    ["2", [drafts[0], drafts[3]]],
    ["3", [drafts[1], drafts[2]]],
  ]);
});

test("a print shows a stranger's texts as texts, under one heading", () => {
  const message = mail({ subject: "<img src=x>", tags: [{ id: "1", name: "<i>" }], to: [{ email: "b@x" }] });
  const html = printDocument("<script>", [
    { message, body: "<p>正文</p>" },
    { message, body: "" },
  ]);
  // The last alternative covers the address, which is written between real angle brackets before
  // it is escaped.
  expect(html).not.toMatch(/<img|<i>|<script|<b@x/);
  expect(html.match(/<h1>/g)).toHaveLength(1);
  // The "s" flag lets the dot cross the line breaks in the second header.
  expect(html).toMatch(/<p>正文<\/p>.*No email content available/s);
});

test("a note moves within its group only", () => {
  // Capital letters sort before "a", so A and B are pinned and c, d and e are not. The orders run
  // from -9 to -5.
  const notes = [..."ABcde"].map(
    (id, order) => ({ id, order: -9 + order, content: id, isPinned: id < "a" }) as ThreadNote,
  );
  // The list is reversed before grouping, so the result is right only if groupNotes goes by the
  // order field and not by position in the array.
  function after(moved: string, target: string) {
    const ordered = reorderNotes(notes, moved, target);
    return (
      ordered &&
      Object.values(groupNotes(ordered.toReversed()))
        .flatMap((group) => group.map(({ id }) => id))
        .join("")
    );
  }
  expect([after("A", "B"), after("e", "c"), after("c", "d")]).toEqual(["BAcde", "ABecd", "ABdce"]);
  // A target in the other group, or the note itself, gives undefined: there is nothing to store.
  expect([after("B", "c"), after("c", "c")]).toEqual([undefined, undefined]);
});

test("a note's age is told in its largest whole unit", () => {
  // Seconds since the note was written. 59 and 7199 lie just below a unit's limit and are rounded
  // down; -5 is a note from a clock that runs ahead.
  const ages = [-5, 59, 60, 7199, 7200, 6 * 86_400].map((seconds) =>
    formatRelativeTime(new Date(0).toISOString(), seconds * 1000),
  );
  expect(ages).toEqual(["just now", "just now", "1 minute ago", "1 hour ago", "2 hours ago", "6 days ago"]);
});

test("an opening is measured once, from what began it; one that was left or took too long is not", () => {
  // Frames run at once, so an opening is reported within the call to markThreadOpenPainted.
  vi.stubGlobal("requestAnimationFrame", (run: () => void) => run());
  const at = (time: number) => vi.spyOn(performance, "now").mockReturnValue(time);
  at(100);
  markThreadOpenStart("left", "keyboard");
  markThreadOpenStart("1", "click");
  at(130);
  markThreadOpenFromUrl("1");
  markThreadOpenData("1");
  at(150);
  // "left" was replaced when "1" started, and the second "1" finds the slot already empty.
  for (const id of ["left", "1", "1"]) markThreadOpenPainted(id);
  // Starts at 150 and is painted at 40000. That is 39850 ms, above the limit of 30000, so no entry
  // is added.
  markThreadOpenFromUrl("slow");
  at(40_000);
  markThreadOpenPainted("slow");
  expect(globalThis.__threadOpenPerf).toEqual([
    { threadId: "1", source: "click", total: 50, data: 30, render: 20, contentCacheHit: null },
  ]);
});
