/*
 * Tests how the text and time of an open note get stored by themselves, through pauses, lost
 * requests, conflicts, reloads and closed windows. `net` plays the server, the clock and the
 * browser window, and `page` is the store under test. Each test starts with the stored note 甲 open
 * for editing. `hold` keeps a matching request waiting until the returned function is called,
 * `cut` makes one matching request fail, and `pass` lets time go by. Opening a page again replaces
 * `page`, so `state` reads the newest one.
 */
import type { QuickNote } from "common/notes";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { memoryStorage } from "@/core/testing";
import { createWindow } from "./testing";

let net: ReturnType<typeof createWindow>;
let page: Awaited<ReturnType<typeof net.openPage>>;
let note: QuickNote;
beforeEach(async () => {
  net = createWindow();
  note = await net.write("甲");
  page = await net.openPage();
  page.openNote(note, "edit");
  await net.pass();
});
afterEach(() => net.close());

/**
 * `toEqual` ignores undefined fields, so an expectation that leaves out `conflict` also proves
 * there is none. `toMatchObject` does not prove that.
 */
const state = () => {
  const { editorText, saveStatus, conflict, selectedNote } = page.getState();
  return { editorText, saveStatus, conflict: conflict?.server.content, open: selectedNote?.id };
};

it("stores once at a pause in the typing, and what came during a slow save right after it", async () => {
  const answer = net.hold(/^PUT/);
  page.editOpenNote("甲乙");
  await net.pass(400);
  page.editOpenNote("甲乙丙");
  await net.pass(650);
  // Typed while the first save is held. It must wait for the answer, so `writes` still counts 1
  // after another 2000.
  page.editOpenNote("甲乙丙丁 #诗");
  await net.pass(2000);
  page.closeOpenNote();
  expect(net.messages).toEqual(["正在保存，请稍候再关闭"]);
  expect(net.writes).toHaveLength(1);
  await answer();
  // Far shorter than the 650 that a pause in typing takes, so the second save has to start at once
  // after the answer.
  await net.pass(80);
  expect(net.writes).toHaveLength(2);
  // The new note has revision 1, and the two saves make it 2 and then 3.
  expect(await net.stored(note.id)).toMatchObject({ content: "甲乙丙丁 #诗", tags: ["诗"], revision: 3 });
  expect(state()).toEqual({ editorText: "甲乙丙丁 #诗", saveStatus: "已自动保存", open: note.id });
});

it("stores what is typed while the history is being read", async () => {
  const answer = net.hold(/^GET .*history/);
  page.editOpenNote("甲乙");
  await net.pass(650);
  page.editOpenNote("甲乙丙");
  await net.pass(2000);
  await answer();
  await net.pass(80);
  expect(await net.stored(note.id)).toMatchObject({ content: "甲乙丙" });
  expect(state().saveStatus).toBe("已自动保存");
});

it("gives another note nothing of the one before it", async () => {
  const other = await net.write("别的");
  const answer = net.hold(/^GET .*history/);
  page.editOpenNote("甲乙");
  await net.pass(650);
  page.openNote(other, "edit");
  page.editOpenNote("别的文字");
  // The history of the first note arrives when the other one is already open, and has to be
  // dropped.
  await answer();
  expect(page.getState().versions).toEqual([]);
  await net.pass(650);
  expect(state()).toEqual({ editorText: "别的文字", saveStatus: "已自动保存", open: other.id });
  expect(await net.contents()).toEqual(["别的文字", "甲乙"]);
  expect(page.getState().versions.map(({ content }) => content)).toEqual(["别的"]);
});

it("after a failure keeps text and time, and tries again when more is typed", async () => {
  net.cut(/^PUT/);
  page.editOpenNote("甲乙");
  page.changeNoteTime("2025-03-01T08:30");
  await net.pass(2000);
  // The failed attempt is the only write, though both the text and the time were changed.
  expect(net.writes).toHaveLength(1);
  expect(state().saveStatus).toBe("保存失败");
  // Now the request with the time fails, which shows that the time was kept after the first
  // failure.
  net.cut(/created_at/);
  page.editOpenNote("甲乙丙");
  await net.pass(2000);
  expect(state().saveStatus).toBe("保存失败");
  page.editOpenNote("甲乙丙丁");
  await net.pass(2000);
  expect(await net.stored(note.id)).toMatchObject({
    content: "甲乙丙丁",
    created_at: "2025-03-01 08:30:00",
  });
  expect(state().saveStatus).toBe("已自动保存");
});

it("stores by itself what it could not while the server was away, and tells of that once", async () => {
  // One cut fails one request, so three are needed for three failed attempts in a row.
  for (const _ of [1, 2, 3]) net.cut(/^PUT/);
  page.editOpenNote("甲乙");
  await net.pass(20_000);
  expect(net.writes).toHaveLength(3);
  expect(state().saveStatus).toBe("保存失败");
  // Nothing more is typed: the fourth attempt comes from the store itself. Three failures still
  // give a single message.
  await net.pass(25_000);
  expect(await net.stored(note.id)).toMatchObject({ content: "甲乙" });
  expect(state().saveStatus).toBe("已自动保存");
  expect(net.messages).toHaveLength(1);
});

it("has nothing left to store once a time that could not be stored is set back", async () => {
  net.cut(/created_at/);
  page.changeNoteTime("2025-03-01T08:30");
  await net.pass();
  expect(state().saveStatus).toBe("保存失败");
  // Turns a stored time such as "2025-03-01 08:30:00" into the field's form, "2025-03-01T08:30".
  // It equals what the server has, so the failed change is settled without another request having
  // to succeed.
  page.changeNoteTime(note.created_at.slice(0, 16).replace(" ", "T"));
  await net.pass();
  expect(state().saveStatus).toBe("已自动保存");
});

it("stores a time that is set back while the other one is on its way", async () => {
  const answer = net.hold(/created_at/);
  page.changeNoteTime("2025-03-01T08:30");
  await net.pass();
  // Here the other time may already have reached the server, so going back to the old one still
  // has to be sent.
  page.changeNoteTime(note.created_at.slice(0, 16).replace(" ", "T"));
  await answer();
  await net.pass(80);
  const { created_at } = await net.stored(note.id);
  expect(created_at.slice(0, 16)).toBe(note.created_at.slice(0, 16));
});

it("takes its own text for no conflict when only the answer got lost, and stores what came since", async () => {
  // The server takes 甲乙 but the page never hears of it. The next save then meets a newer note
  // whose text is the page's own, which must not be asked about.
  const answer = net.hold(/^PUT/, true);
  page.editOpenNote("甲乙");
  await net.pass(650);
  page.editOpenNote("甲乙丙");
  await net.pass(650);
  await answer();
  await net.pass(1000);
  expect(state()).toEqual({ editorText: "甲乙丙", saveStatus: "已自动保存", open: note.id });
  expect(await net.stored(note.id)).toMatchObject({ content: "甲乙丙" });
});

it("stores a text that was changed back after a save without an answer", async () => {
  net.loseAnswer(/^PUT/);
  page.editOpenNote("甲乙");
  await net.pass(650);
  // 甲 is the last text the page knows to be stored, yet the server has 甲乙 by now. Comparing with
  // the known text alone would skip this save.
  page.editOpenNote("甲");
  await net.pass(650);
  await net.pass(80);
  expect([state().saveStatus, await net.contents()]).toEqual(["已自动保存", ["甲"]]);
});

it("shows the change in the review, from where the note can be edited again", async () => {
  // The review is loaded before the edit, so its copies of the note have to be updated by the
  // save.
  await page.reloadReview();
  page.editOpenNote("甲乙");
  await net.pass(650);
  const fresh = { content: "甲乙", revision: 2 };
  expect(page.getState().review).toMatchObject({ queue: [fresh], random: fresh });
});

it("has what another device has written, when it is opened and when its window is come back to", async () => {
  await net.me(`PUT /notes/${note.id}`, { content: "手机上的甲" });
  // Opened with the outdated object from the setup; the text must still come from the server.
  page.openNote(note, "edit");
  await net.pass();
  expect(state().editorText).toBe("手机上的甲");
  await net.me(`PUT /notes/${note.id}`, { content: "路上改的甲" });
  window.dispatchEvent(new Event("focus"));
  await net.pass();
  page.editOpenNote(`${state().editorText}，接着写`);
  await net.pass(650);
  expect(state().saveStatus).toBe("已自动保存");
});

describe("a note that was changed elsewhere", () => {
  // The server's text changes first, so the edit made here is based on 甲 and its save runs into
  // the conflict.
  beforeEach(async () => {
    await net.me(`PUT /notes/${note.id}`, { content: "手机上的甲" });
    page.editOpenNote("甲乙");
    await net.pass(650);
  });

  it("is asked about, and again after more typing", async () => {
    expect(state()).toMatchObject({ saveStatus: "检测到编辑冲突", conflict: "手机上的甲" });
    page.editOpenNote("甲乙丙");
    // Typing takes the question away at once; the next save finds the conflict again and asks with
    // the newer local text.
    expect(state().conflict).toBeUndefined();
    await net.pass(650);
    expect(page.getState().conflict).toMatchObject({ local: "甲乙丙", server: { content: "手机上的甲" } });
    expect(await net.stored(note.id)).toMatchObject({ content: "手机上的甲" });
  });

  it("gets the text of this window, with what was typed during the request", async () => {
    const answer = net.hold(/^PUT/);
    page.keepLocalVersion();
    page.editOpenNote("甲乙丙");
    await net.pass(650);
    await answer();
    await net.pass(80);
    expect(state()).toEqual({ editorText: "甲乙丙", saveStatus: "已自动保存", open: note.id });
    expect(await net.stored(note.id)).toMatchObject({ content: "甲乙丙" });
    // Newest first. The text from the other device is overwritten but stays in the history.
    expect(await net.history(note.id)).toEqual(["甲乙", "手机上的甲", "甲"]);
  });

  it("keeps asking when a third change came between", async () => {
    await net.me(`PUT /notes/${note.id}`, { content: "平板上的甲" });
    // Keeping the local text answers only the conflict that was shown. The server has moved on to
    // a third text, so the user is asked again with that one.
    await page.keepLocalVersion();
    expect(state()).toMatchObject({ saveStatus: "冲突仍未解决", conflict: "平板上的甲", editorText: "甲乙" });
    await page.keepLocalVersion();
    expect(state()).toMatchObject({ saveStatus: "已保留本地版本", editorText: "甲乙" });
  });

  it("can be taken as it is, whatever an older request still answers", async () => {
    const answer = net.hold(/^PUT/);
    page.keepLocalVersion();
    // Taken while the request to keep the local text is still held; its late answer must not bring
    // that text back.
    page.useServerVersion();
    await answer();
    await net.pass(1000);
    expect(state()).toEqual({ editorText: "手机上的甲", saveStatus: "已加载服务器版本", open: note.id });
  });
});

describe("going back to an earlier version", () => {
  const restore = async () => {
    // The newest earlier version, which is 甲 after the setup below.
    const [version] = page.getState().versions;
    if (version) await page.restoreNoteVersion(version);
  };
  beforeEach(async () => {
    page.editOpenNote("第二稿");
    await net.pass(650);
  });

  it("stores first what is not stored yet", async () => {
    page.editOpenNote("第三稿");
    await restore();
    expect(state().editorText).toBe("甲");
    // 第三稿 is in the history only because it was saved before the restore replaced it.
    expect(await net.history(note.id)).toEqual(["第三稿", "第二稿", "甲"]);
  });

  it("does nothing when that fails", async () => {
    page.editOpenNote("第三稿");
    net.cut(/^PUT/);
    await restore();
    expect(state()).toMatchObject({ editorText: "第三稿", saveStatus: "保存失败" });
    expect(await net.stored(note.id)).toMatchObject({ content: "第二稿" });
  });

  it("leaves what is typed meanwhile", async () => {
    const answer = net.hold(/restore/);
    // Not awaited, because its request is held while typing goes on.
    restore();
    await net.pass();
    page.editOpenNote("第二稿，接着写");
    await net.pass(650);
    await answer();
    await net.pass(80);
    expect(await net.stored(note.id)).toMatchObject({ content: "第二稿，接着写" });
    expect(await net.history(note.id)).toContain("甲");
  });
});

it("goes on after a reload with what was not stored, also when a save was under way", async () => {
  net.hold(/^PUT/);
  page.editOpenNote("甲乙");
  await net.pass(650);
  page.editOpenNote("甲乙丙");
  page = await net.openPage();
  expect(state()).toMatchObject({ editorText: "甲乙丙", open: note.id });
  await net.pass(1000);
  expect(state()).toMatchObject({ saveStatus: "已自动保存", conflict: undefined });
  expect(await net.stored(note.id)).toMatchObject({ content: "甲乙丙" });
  // Everything is stored by now, so this reload has nothing to resume and opens no note.
  page = await net.openPage();
  expect(state().open).toBeUndefined();
});

it("keeps what is typed after a look at another page, however late the save from before it is answered", async () => {
  const answer = net.hold(/^PUT/);
  page.editOpenNote("甲乙");
  net.leavePage();
  await net.pass();
  page = await net.openPage();
  page.editOpenNote("甲乙丙");
  // This answer confirms 甲乙 only. It must not clear the kept draft, which already says 甲乙丙.
  await answer();
  page = await net.openPage();
  expect(state()).toMatchObject({ editorText: "甲乙丙", open: note.id });
  await net.pass(1000);
  expect(await net.stored(note.id)).toMatchObject({ content: "甲乙丙" });
});

it("stores what it could not when the network comes back on another page", async () => {
  net.cut(/^PUT/);
  page.editOpenNote("甲乙");
  net.leavePage();
  await net.pass();
  // No page is open at this moment, so the retry cannot depend on one.
  window.dispatchEvent(new Event("online"));
  await net.pass();
  expect(await net.stored(note.id)).toMatchObject({ content: "甲乙" });
});

it("says that the note was thrown away elsewhere, and keeps what is typed into it", async () => {
  await net.me(`DELETE /notes/${note.id}`);
  page.editOpenNote("甲乙");
  await net.pass(650);
  page.editOpenNote("甲乙丙");
  await net.pass(650);
  // One message for two saves into the trashed note.
  expect(net.messages).toEqual(["这条随手记已在别处移入回收站，你的修改会保存在那里"]);
  expect(page.getState().notes).toEqual([]);
  expect(await net.stored(note.id)).toMatchObject({ content: "甲乙丙" });
});

it("outlives a reload also after many failed saves of a long text, in a storage that holds it a few times", async () => {
  for (const storage of [localStorage, sessionStorage]) {
    const { setItem } = storage;
    storage.setItem = (key, value) => {
      // The text has 1001 characters, so a value has room for a few copies. Keeping one for each
      // of the nine failed saves would need over 9000 and be refused.
      if (value.length > 5000) throw new Error("QuotaExceededError");
      setItem(key, value);
    };
  }
  const text = "长".repeat(1000);
  for (let pause = 0; pause < 9; pause++) {
    net.cut(/^PUT/);
    page.editOpenNote(`${text}${pause}`);
    await net.pass(650);
  }
  page = await net.openPage();
  expect(state().editorText).toBe(`${text}8`);
});

it("loses no edit when two windows are closed without a network, also when one of the notes is edited anew", async () => {
  const both = new Set(["甲乙", "别的文字"]);
  const other = await net.write("别的");
  const second = await net.openPage();
  second.openNote(other, "edit");
  for (const [window, text] of [
    [page, "甲乙"],
    [second, "别的文字"],
  ] as const) {
    net.cut(/^PUT/);
    window.editOpenNote(text);
    await net.pass(650);
  }
  // A new window starts with an empty session storage, so both edits have to be found without it.
  vi.stubGlobal("sessionStorage", memoryStorage());
  page = await net.openPage();
  const resumed = state();
  await net.pass(650);
  // Either note may be the one resumed, so the test opens whichever is left and compares sets
  // instead of an order.
  page.openNote(resumed.open === note.id ? other : note, "edit");
  expect(new Set([resumed.editorText, state().editorText])).toEqual(both);
  await net.pass(650);
  expect(new Set(await net.contents())).toEqual(both);
  page = await net.openPage();
  expect(state().open).toBeUndefined();
});
