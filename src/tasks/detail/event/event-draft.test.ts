/*
 * Runs event drafts against a simulated network and compares what the server lists in the end with
 * what was typed. Each test opens one event through `open`, writes into its draft and then
 * disturbs the save: an answer is held or lost, the event is changed or deleted elsewhere, or the
 * network goes away. `net` is made afresh before every test, and `close` is set by `open`, so a
 * test has to call `open` before the closing hook can work.
 */
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { createNetwork } from "../../state/testing";
import { eventDraftOf } from "./event-draft";

let net: ReturnType<typeof createNetwork>;
let close: () => Promise<unknown>;
beforeEach(() => {
  net = createNetwork();
  // The draft polls and saves on leaving only while the stored user has the same id as the draft,
  // so that user must be there before a draft starts.
  net.storage.setItem("auth_user_cache", JSON.stringify({ id: net.me.userId, username: "alice" }));
});
afterEach(async () => {
  // Leaving may still send a last save and so comes before the network is closed. A draft that has
  // already stopped returns at once, so a test may leave by itself too.
  await close();
  net.close();
});

/** Opens the panel of the only event. */
async function open() {
  const { body: event } = await net.me("POST /calendar-events", {
    title: "评审",
    description: "旧",
    start_time: "2025-05-02T01:00:00.000Z",
  });
  const page = await net.openPage();
  const draft = eventDraftOf(net.me.userId, event);
  draft.show(page);
  close = draft.leave;
  // The draft's first poll is due at once. Waiting here keeps it from mixing with the requests
  // that a test holds or loses.
  await net.quiet();
  return {
    draft,
    page,
    write: (description: string) => draft.change({ description }),
    writeElsewhere: (change: object) => net.me(`PUT /calendar-events/${event.id}`, change),
    deleteElsewhere: () => net.me(`DELETE /calendar-events/${event.id}`),
  };
}

/** The texts of all events on the server. */
const stored = async (): Promise<string[]> =>
  (await net.me("GET /calendar-events")).body.map(
    (event: { title: string; description: string }) => `${event.title}：${event.description}`,
  );

// The second text equals the one the event was opened with. By then the server has "旧。先开会", so "旧"
// must count as a change against that and not as an untouched form.
test.each([
  ["is stored as it stands", "旧。先开会，再吃午饭"],
  ["may be the old text again", "旧"],
])("what is typed during a save %s", async (_, text) => {
  const { draft, write } = await open();
  write("旧。先开会");
  const answer = net.hold(/^PUT/);
  draft.flush();
  await net.quiet();
  write(text);
  answer();
  await net.quiet();
  expect(draft.kept.getState().form.description).toBe(text);
  await draft.save();
  expect(await stored()).toEqual([`评审：${text}`]);
  expect(draft.kept.getState()).toMatchObject({ isEdited: false, changedTwice: [] });
});

test("a save whose answer got lost is known again, and the text typed since is stored without a question", async () => {
  const { draft, write } = await open();
  write("旧。先开会");
  net.loseAnswer(/^PUT/);
  await expect(draft.save()).rejects.toThrow();
  // A lost answer means neither a missing event nor a field changed on both sides, so `send`
  // reports "unsaved" until a later save succeeds.
  expect(draft.trouble.getState().trouble).toBe("unsaved");
  write("旧。先开会，再吃午饭");
  await draft.save();
  expect(await stored()).toEqual(["评审：旧。先开会，再吃午饭"]);
  expect(draft.trouble.getState().trouble).toBeNull();
});

test("two devices that write into one description in turns never join their texts", async () => {
  const { draft, write, writeElsewhere } = await open();
  for (const round of ["一", "二"]) {
    write(`这里${round}`);
    // The title changes only elsewhere and is taken over silently. The description changes on both
    // sides, which makes the save reject and leave the server as it was.
    await writeElsewhere({ description: `手机${round}`, title: `评审${round}` });
    await expect(draft.save()).rejects.toThrow("「描述」在别处也改过");
    expect(await stored()).toEqual([`评审${round}：手机${round}`]);
    draft.keepOwn("描述");
    await draft.save();
    expect(await stored()).toEqual([`评审${round}：这里${round}`]);
  }
});

test("a series that is ticked elsewhere during a save stays ticked, and takes the text", async () => {
  const { draft, write, writeElsewhere } = await open();
  await writeElsewhere({ repeat_rule: "weekly" });
  write("写了一半");
  const arrive = net.delay(/^PUT/);
  const saved = draft.save();
  await net.quiet();
  await writeElsewhere({ completed: true });
  arrive();
  await saved;
  // The form has no `completed`, and only changed fields are sent, so the late PUT cannot untick
  // the series.
  const expected = { description: "写了一半", completed: true, repeat_rule: "weekly" };
  expect((await net.me("GET /calendar-events")).body).toMatchObject([expected]);
  expect(draft.kept.getState()).toMatchObject({ isEdited: false, record: expected });
});

test("what was written into an event that was deleted elsewhere becomes a new event", async () => {
  const { draft, write, deleteElsewhere } = await open();
  write("写了一半");
  await deleteElsewhere();
  await expect(draft.save()).rejects.toThrow();
  expect(draft.trouble.getState().trouble).toBe("deleted");
  // With the panel closed, `finish` meets the missing event again and remakes it, because its
  // title or description differs from the record.
  await draft.leave();
  expect(await stored()).toEqual(["评审：写了一半"]);
});

test("what is typed while an event is being made anew goes into the new one", async () => {
  const { draft, page, write, deleteElsewhere } = await open();
  const [event] = page.getState().calendarEvents;
  page.setState({ selectedEvent: event });
  write("写了一半");
  await deleteElsewhere();
  // `remake` does nothing unless the trouble is "deleted", so a failed save has to come first.
  await expect(draft.save()).rejects.toThrow();
  const answer = net.hold(/^POST/);
  const remade = draft.remake();
  await net.quiet();
  write("写了一半，接着写");
  answer();
  await remade;
  await net.quiet();
  expect(await stored()).toEqual(["评审：写了一半，接着写"]);
  const [shown] = page.getState().calendarEvents;
  expect(page.getState().selectedEvent).toEqual(shown);
  // The new event has another id, but `lastingId` leads back to the one under which the draft is
  // listed.
  expect(shown && eventDraftOf(net.me.userId, shown)).toBe(draft);
});

test("an event that the user deletes does not come back with what was typed into it", async () => {
  const { draft, page, write } = await open();
  write("写了一半");
  const [event] = page.getState().calendarEvents;
  if (event) await page.deleteCalendarEvent(event);
  await draft.leave();
  expect(await stored()).toEqual([]);
});

describe.each([
  ["still there", false],
  ["deleted elsewhere", true],
])("what was typed without a network into an event that is %s", (_, isDeleted) => {
  test("is stored once the network is back, also after the panel was closed", async () => {
    const { draft, write, deleteElsewhere } = await open();
    write("在地铁里写的");
    net.goOffline();
    // The failed leave does not stop the draft: it keeps polling, and each poll runs `finish`.
    await expect(draft.leave()).rejects.toThrow();
    if (isDeleted) await deleteElsewhere();
    await net.goOnline();
    expect(await stored()).toEqual(["评审：在地铁里写的"]);
  });

  test("is stored by the next page, though nobody opens the event", async () => {
    const { draft, page, write, deleteElsewhere } = await open();
    net.goOffline();
    write("在地铁里写的");
    // The page ends without a word.
    const left = Object.entries(net.storage.entries());
    page.stop();
    // Forgetting stops the draft but also drops what was typed. The storage was therefore copied
    // before and is filled again below, as an abruptly ended page would leave it.
    draft.forget();
    for (const [key, text] of left) net.storage.setItem(key, text);

    if (isDeleted) await deleteElsewhere();
    await net.goOnline();
    await net.openPage();
    expect(await stored()).toEqual(["评审：在地铁里写的"]);
    expect(Object.keys(net.storage.entries()).filter((key) => key.includes("event"))).toEqual([]);
  });
});
