/*
 * Plays whole mailbox scenarios against a mail server and compares what the store shows with what
 * the server holds. Each scenario calls start() for a trial of its own, puts mails straight onto
 * trial.remote as another program would, connects, changes something on one side or both, and
 * syncs. The kill-and-upgrade scenarios set the store back by SQL to an older shape, kill, and let
 * the next round repair it. Arrivals are gathered by a handler set after the point from which they
 * matter, so whatever it holds was announced later than that.
 */
import { randomBytes } from "node:crypto";
import { ImapFlow } from "imapflow";
import { expect, onTestFinished, test, vi } from "vitest";
import { createEvents } from "../createEvents";
import type { StoredFile } from "../mime/types";
import { sampleMail } from "../sampleMail";
import { createServers } from "../servers/createServers";
import { onEveryServer } from "../test-servers/onEveryServer";
import { MINUTE, OWNER } from "../test-servers/startTrial";
import { createMailboxSync } from "./createMailboxSync";

// Scenarios are registered once for each server that onEveryServer offers. The kind leaves out a
// few of them and changes some expectations, so a new scenario has to hold for "demo", "poor" and
// "full" unless it is guarded like those.
onEveryServer((start, kind) => {
  test("the first fill brings the newest of every folder first, goes on after a kill, and announces nothing", async () => {
    const trial = await start();
    const now = trial.mail.store.now();
    // Mail 1 is dated 99 seconds back and mail 70 only 30 seconds, so a higher number means a
    // newer mail. The check for sample-70 at the top of the list relies on this.
    for (let number = 1; number <= 70; number++)
      await trial.remote.put(
        "inbox",
        sampleMail(number, trial.me.address, now),
        [],
        now - (100 - number) * 1000,
      );
    await trial.put("项目里的", { folder: "项目/星河" });
    await trial.put("别的程序删的", { folder: "bin", flags: ["\\Deleted"] });
    const stored = () => trial.mail.messages.list(OWNER, { limit: 100 }).map(({ messageId }) => messageId);

    // Connected by hand and given a single round, so that the fill can be seen half done and be
    // killed there.
    trial.mailbox = (await trial.mail.mailboxes.connect(OWNER, trial.remote.input)).id;
    await trial.mail.mailboxes.sync(OWNER, trial.mailbox);
    // One round brings 50 of the inbox's 70 mails, while the only mail of the other folder is
    // there already: no folder waits until another is complete.
    expect(stored()).toHaveLength(50);
    expect(stored()[0]).toBe("<sample-70@example.com>");
    expect(trial.list("archive")).toEqual(["项目里的"]);
    expect(trial.mail.mailboxes.get(OWNER, trial.mailbox).syncing).toBe(true);
    await trial.kill();

    // Listens while the remaining 20 mails of the fill still come in, so one of them being
    // announced would show here.
    const arrived: string[] = [];
    trial.mail.onArrival(({ subject }) => arrived.push(subject));
    await trial.put("新来的", { age: 0 });
    await trial.put("搬进来的旧邮件", { age: 600 });
    await trial.put("垃圾", { age: 0, folder: "spam" });
    await trial.put("冒充自己", { age: 0, from: trial.me });
    // Four are new to the store, although only one of them will be announced. What the rest of the
    // fill brings in the same round is not counted, since its uids are not above fill_uid.
    expect(await trial.mail.mailboxes.sync(OWNER, trial.mailbox)).toBe(4);
    await trial.sync();
    // The list covers the inbox unless told otherwise: 70 samples and the three later inbox mails
    // make 73. The mails in the archive and in spam are not among them.
    expect(new Set(stored()).size).toBe(73);
    // The others fail a condition of noteArrivals: one is dated more than an hour before the
    // connection, one lies in spam, and one bears the mailbox's own address as its sender.
    expect(arrived).toEqual(["新来的"]);
    // A mail flagged as deleted by another program still gets a row in copies, but no list shows
    // it.
    expect(trial.list("bin")).toEqual([]);
    expect(trial.mail.labels.list(OWNER, trial.mailbox).map(({ name }) => name)).toEqual(["项目/星河"]);
    expect(trial.mail.mailboxes.get(OWNER, trial.mailbox)).toMatchObject({ syncing: false, syncError: null });
  });

  test("changes made elsewhere are taken over, and a moved mail keeps its id and its label", async () => {
    const trial = await start();
    for (const subject of ["读过", "搬走", "删掉"]) await trial.put(subject);
    await trial.connect();
    const label = trial.mail.labels.create(OWNER, trial.mailbox, { name: "要紧" });
    trial.relabel("搬走", { add: [label.id] });
    const { id } = trial.message("搬走");

    await trial.remote.setFlags("inbox", (await trial.heldAs("inbox", "读过")).uid, ["\\Seen", "\\Flagged"]);
    const moved = await trial.heldAs("inbox", "搬走");
    // The erasure is synced before the mail turns up elsewhere, so for a whole round the message
    // has no place on the server and has to outlive that.
    for (const { uid } of [moved, await trial.heldAs("inbox", "删掉")])
      await trial.remote.erase("inbox", uid);
    await trial.sync();
    // The same bytes give the same fingerprint, by which storeMails finds the message again
    // instead of storing a second one. Its id and its label hang on that.
    await trial.remote.put("archive", moved.raw, [], trial.mail.store.now());
    await trial.sync();

    expect(trial.message("读过")).toMatchObject({ unread: false, starred: true });
    expect([trial.list("inbox"), trial.list(label.id), trial.message("搬走").id]).toEqual([
      ["读过"],
      ["搬走"],
      id,
    ]);
    // After 25 hours the tick clears away what has stayed without a copy: of three threads, the
    // one of 删掉 goes and two remain.
    trial.passTime(25 * 60 * MINUTE);
    trial.mail.tick();
    expect(trial.mail.store.all("SELECT id FROM threads")).toHaveLength(2);
  });

  test("scans without id and date are a mail each, and deleting one leaves the others", async () => {
    const trial = await start();
    for (const page of ["一", "二", "三"]) {
      const file = `Content-Disposition: attachment; filename=scan.pdf\r\n\r\n第${page}页`;
      // Sender, subject and file name are equal, and there is neither a Message-ID nor a Date.
      // Only the page number inside the attachment tells the three apart.
      const raw = `From: scanner@example.com\r\nSubject: Scan\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\n${file}\r\n--b--\r\n`;
      await trial.remote.put("inbox", Buffer.from(raw), [], trial.mail.store.now());
    }
    await trial.connect();
    expect(trial.list("inbox")).toEqual(["Scan", "Scan", "Scan"]);
    const [first] = trial.mail.messages.list(OWNER, { limit: 1 });
    trial.mail.messages.move(OWNER, first?.id ?? 0, "bin");
    // The first round carries the move to the server, and the second must find nothing more to do.
    // The scan that comes back from the bin has to be matched with the one that was moved, not
    // with its two likenesses.
    await trial.sync();
    await trial.sync();
    expect(await trial.onServer()).toEqual({ inbox: ["Scan", "Scan"], bin: ["Scan"] });
    expect([trial.list("inbox"), trial.list("bin")]).toEqual([["Scan", "Scan"], ["Scan"]]);
  });

  test("mails to which a program gave the same id and date are a message each, and each stays one when it moves", async () => {
    const trial = await start();
    const same = { date: new Date(trial.mail.store.now()), messageId: "<order@example.com>" };
    for (const subject of ["订单零", "订单一", "订单二"]) await trial.put(subject, same);
    await trial.connect();
    const arrived: string[] = [];
    trial.mail.onArrival(({ subject }) => arrived.push(subject));
    // The next one is no new version of this.
    await trial.remote.erase("inbox", (await trial.heldAs("inbox", "订单零")).uid);
    // A round follows each mail, so the fourth is met when the third is already known under the
    // same id and date. Both must still be announced.
    for (const subject of ["订单三", "订单四"]) {
      await trial.put(subject, { ...same, age: 0, text: "长".repeat(30_000) });
      await trial.sync();
    }
    expect(arrived).toEqual(["订单三", "订单四"]);
    const idsOf = (...subjects: string[]) => subjects.map((subject) => trial.message(subject).id);
    const [first, second, third, fourth] = idsOf("订单一", "订单二", "订单三", "订单四");

    trial.mail.messages.move(OWNER, second ?? 0, "bin");
    await trial.sync();
    expect(await trial.onServer()).toEqual({ inbox: ["订单一", "订单三", "订单四"], bin: ["订单二"] });

    // Another program moves them, and a better parser reads them otherwise.
    trial.mail.store.run("UPDATE messages SET subject = '¶©µ¥Ò»' WHERE id = ?", first ?? 0);
    // One that the first fill brought and one that came later are both moved, so their messages
    // must be picked out among several with the same id and date.
    for (const subject of ["订单一", "订单四"]) {
      const { uid, raw } = await trial.heldAs("inbox", subject);
      await trial.remote.erase("inbox", uid);
      await trial.remote.put("archive", raw, [], trial.mail.store.now());
    }
    await trial.kill();
    await trial.sync();
    await trial.sync();
    // The messages are looked up by subject, so finding 订单一 under its old id also shows that the
    // garbled subject has been replaced by a fresh reading.
    expect(idsOf("订单一", "订单二", "订单三", "订单四")).toEqual([first, second, third, fourth]);
    expect(trial.mail.messages.list(OWNER, { limit: 9, places: ["archive"] })).toHaveLength(2);
  });

  test("a mail into which a server or another program has written stays one, and does not arrive again", async () => {
    const trial = await start();
    const own = { from: trial.me, date: new Date(trial.mail.store.now()), messageId: "<own@example.com>" };
    await trial.put("周会", { ...own, text: "改到三点。外部邮件，谨防诈骗" });
    // The copy in the inbox has a warning that this one lacks. For a sent folder findRewritten
    // accepts the last message with the same fingerprint without comparing times, so that
    // differing words do not make a second message.
    await trial.put("周会", { ...own, folder: "sent", text: "改到三点。" });
    await trial.put("合同");
    await trial.connect();
    expect(trial.threadOf("周会").total).toBe(1);

    const arrived: string[] = [];
    trial.mail.onArrival(({ subject }) => arrived.push(subject));
    const { id, time } = trial.message("合同");
    // Plays a program that writes into a mail by adding a changed version and then erasing the
    // former one. With isReadBetween false, one round sees both steps together; with true, a round
    // meets the two versions side by side. The time is kept because findRewritten asks for an
    // equal one, and latin1 maps each byte to one character and back, so nothing but the subject
    // changes.
    async function rename(before: string, letter: string, isReadBetween: boolean) {
      const { uid, raw } = await trial.heldAs("inbox", before);
      const renamed = raw.toString("latin1").replace("Subject: ", `Subject: ${letter} `);
      await trial.remote.put("inbox", Buffer.from(renamed, "latin1"), [], time);
      if (isReadBetween) await trial.sync();
      await trial.remote.erase("inbox", uid);
      await trial.sync();
    }
    await rename("合同", "A", false);
    expect(trial.message("A 合同").id).toBe(id);
    await rename("A 合同", "B", true);

    const copied = (await trial.heldAs("inbox", "B A 合同")).raw.toString("latin1");
    // The base64 text is decoded and the header now says 8bit, as when a server recodes a mail on
    // its way: the bytes differ, but the content is the same.
    const [head = "", text = ""] = copied.replace("base64", "8bit").split("\r\n\r\n");
    const encodedAnew = [Buffer.from(`${head}\r\n\r\n`), Buffer.from(text, "base64")];
    await trial.remote.put("archive", Buffer.concat(encodedAnew), [], time);
    await trial.sync();
    // With a copy in the inbox and one in the archive, the message counts as being in the inbox.
    // The list of arrivals must be empty even after the round that saw two versions at once.
    expect([trial.message("B A 合同").place, arrived]).toEqual(["inbox", []]);
  });

  test("what an earlier version read wrongly is read once more, and keeps its thread, label and waiting change", async () => {
    const trial = await start();
    const { store } = trial.mail;
    // A text part that has a file name but is marked inline, 70,000 bytes long. It has to be shown
    // as the text of the mail and not be counted as an attachment.
    const report = `Content-Disposition: inline; filename=rows.txt\r\n\r\n${"a row\r\n".repeat(10_000)}`;
    const raw = `Subject: Job\r\nMessage-ID: <job@example.com>\r\nContent-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\nContent-Type: text/plain\r\n${report}--b--\r\n`;
    await trial.remote.put("inbox", Buffer.from(raw), [], store.now() - 60 * MINUTE);
    const subjects = ["Job", "日程", "Confirmação", "平常的"];
    for (const subject of subjects.slice(1)) await trial.put(subject);
    const scan = (page: string) =>
      Buffer.from(`From: scanner@example.com\r\nSubject: Scan\r\n\r\n第${page}页`);
    // The pages are dated one second apart and are the newest mails of all, so a list limited to
    // three gives just them, with the third page first.
    for (const [at, page] of ["一", "二", "三"].entries())
      await trial.remote.put("inbox", scan(page), [], store.now() + at * 1000);
    await trial.connect();

    const ids = subjects.map((subject) => trial.message(subject).id);
    const [job = 0, japanese = 0, portuguese = 0] = ids;
    const scans = trial.mail.messages.list(OWNER, { limit: 3 }).map(({ id }) => id);
    const [merged = 0, ...others] = scans;
    // Sets the store back to what version 4 would have left: garbled words, a text taken for a
    // file, and three scans held as one message. The table and the column that came later are
    // dropped too, so that opening a store with user_version 4 has to create them again.
    store.transaction(() => {
      store.run(
        "UPDATE messages SET subject = '$BF| (B $BDx (B', fingerprint = 'old' WHERE id = ?",
        japanese,
      );
      store.run("UPDATE texts SET text = '$bf| (b $bdx (b' WHERE message = ?", japanese);
      store.run("UPDATE texts SET text = 'confirma玢o' WHERE message = ?", portuguese);
      store.run("UPDATE messages SET snippet = '', has_attachments = 1 WHERE id = ?", job);
      store.run("UPDATE messages SET fingerprint = 'old' WHERE id = ?", merged);
      for (const id of others) {
        // The copy is hung on the merged message before the thread of its own message goes. The
        // three mails on the server thus stay known, but as copies of a single message.
        store.run("UPDATE copies SET message = ? WHERE message = ?", merged, id);
        store.run("DELETE FROM threads WHERE id = (SELECT thread FROM messages WHERE id = ?)", id);
      }
      store.run("DROP TABLE rereads");
      store.run("ALTER TABLE mailboxes DROP COLUMN server_words");
      store.run("PRAGMA user_version = 4");
    });
    const label = trial.mail.labels.create(OWNER, trial.mailbox, { name: "要紧" });
    const threadsOf = (messages: number[]) => messages.map((id) => trial.mail.messages.get(OWNER, id).thread);
    const threads = threadsOf([japanese, merged]);
    trial.mail.threads.relabel(OWNER, threads, { add: [label.id] });
    // No round runs between this and the kill, so the star is still waiting when the mail is read
    // again. The check of the flags on the server shows that it got there.
    trial.mail.messages.mark(OWNER, japanese, { starred: true });
    expect(trial.list(label.id)).toEqual(["Scan", "$BF| (B $BDx (B"]);

    await trial.kill();
    await trial.sync();
    // The scans have come apart again. Job stands last because it was put there an hour old.
    expect(trial.list("inbox")).toEqual(["Scan", "Scan", "Scan", ...subjects.toReversed()]);
    expect(subjects.map((subject) => trial.message(subject).id)).toEqual(ids);
    // One labelled message has become three, and setApart gives those it splits off the labels of
    // the thread they came from.
    expect(trial.list(label.id)).toEqual(["Scan", "Scan", "Scan", "日程"]);
    expect(threadsOf([japanese, merged])).toEqual(threads);
    expect(trial.message("Job")).toMatchObject({
      snippet: expect.stringMatching(/^a row a row/),
      hasAttachment: false,
    });
    expect((await trial.heldAs("inbox", "日程")).flags).toEqual(["\\Flagged"]);
    const pages = trial.mail.messages.list(OWNER, { limit: 3 });
    expect(pages.map(({ snippet }) => snippet)).toEqual(["第三页", "第二页", "第一页"]);
    for (const { id, snippet } of pages)
      expect((await trial.mail.messages.read(OWNER, id)).text).toBe(snippet);
    // readAgain deletes the mark of a copy once it has been read, so an empty table means that
    // none is left to be read again.
    expect(trial.mail.store.all("SELECT * FROM rereads")).toEqual([]);
  });

  test("after an upgrade no old mail is new, though it was misread, has moved or came from a list too", async () => {
    const trial = await start();
    const { store } = trial.mail;
    const twice = { date: new Date(store.now()), messageId: "<twice@example.com>" };
    await trial.put("两次", twice);
    await trial.put("两次", { ...twice, headers: { "List-Id": "开发 <dev.example.com>" } });
    const [moved, misread, left] = ["搬走的", "验证码通知", "留下的"] as const;
    for (const subject of [moved, misread, left]) await trial.put(subject);
    await trial.connect();
    // Sorted by the fingerprint itself, so that the comparison does not depend on ids or on the
    // order in which rows were stored.
    const fingerprints = () => trial.mail.store.all("SELECT fingerprint FROM messages ORDER BY fingerprint");
    const before = {
      fingerprints: fingerprints(),
      ids: [moved, misread, left].map((one) => trial.message(one).id),
    };

    // As the version before would have stored them.
    const both = "(SELECT id FROM messages WHERE subject = '两次')";
    // Joins the two mails of the same id into the one with the smaller id, then removes messages
    // without copies. Fingerprints become 'former ' and the message's id, which no reading of a
    // mail yields, so nothing can be recognised by them as they stand.
    store.transaction(() => {
      store.run(`UPDATE copies SET message = (SELECT min(id) FROM ${both}) WHERE message IN ${both}`);
      store.run("DELETE FROM messages WHERE id NOT IN (SELECT message FROM copies)");
      store.run("UPDATE messages SET fingerprint = 'former ' || id");
      store.run("UPDATE copies SET fingerprint = 'former ' || message");
      store.run("UPDATE messages SET subject = 'ÑéÖ¤ÂëÍ¨Öª' WHERE subject = ?", misread);
      store.run("PRAGMA user_version = 6");
    });
    // Both are moved before the next round, so the upgraded store first meets them in another
    // folder and under another uid.
    for (const subject of [moved, misread]) {
      const { uid, raw } = await trial.heldAs("inbox", subject);
      await trial.remote.erase("inbox", uid);
      await trial.remote.put("archive", raw, [], store.now());
    }
    await trial.kill();
    const arrived: string[] = [];
    trial.mail.onArrival(({ subject }) => arrived.push(subject));
    await trial.sync();

    expect(arrived).toEqual([]);
    expect([moved, misread, left].map((one) => trial.message(one).id)).toEqual(before.ids);
    expect([trial.list("archive"), trial.list("inbox")]).toEqual([
      [misread, moved],
      [left, "两次"],
    ]);
    // Equal lists also mean equally many messages: the joined ones are as many as before, and the
    // moved ones were not stored a second time.
    expect(fingerprints()).toEqual(before.fingerprints);
  });

  test("mails that the version before took for one come apart, those it took for files are read, and none is new", async () => {
    const trial = await start();
    const { store } = trial.mail;
    const same = { date: new Date(store.now()), messageId: "<order@example.com>" };
    for (const subject of ["订单一", "订单二", "订单三", "订单四"]) await trial.put(subject, same);
    // The first was put away before the second came.
    for (const [subject, folder] of Object.entries({ 回执一: "archive", 回执二: "inbox" }))
      await trial.put(subject, { ...same, messageId: "<receipt@example.com>", folder });
    await trial.put("通知", { folder: "archive" });
    // The charset named here is plain ASCII, but the text is Chinese in UTF-8. It is expected to
    // be read as UTF-8 all the same, as the snippet below shows.
    const report = "Subject: cron\r\nContent-Type: text/plain; charset=ANSI_X3.4-1968\r\n\r\n备份完成";
    await trial.remote.put("inbox", Buffer.from(report), [], store.now());
    await trial.connect();
    const [first, cron] = [trial.message("订单一").id, trial.message("cron").id];
    store.transaction(() => {
      // The keys are the beginnings of the two Message-IDs, which the fingerprint contains, so
      // instr picks the copies of the orders and of the receipts. Four orders end up on one
      // message and two receipts on another, and the messages left without copies are deleted.
      for (const [id, joined] of Object.entries({ order: first, receipt: trial.message("回执一").id }))
        store.run("UPDATE copies SET message = ? WHERE instr(fingerprint, ?)", joined, id);
      store.run("DELETE FROM messages WHERE id NOT IN (SELECT message FROM copies)");
      store.run("UPDATE messages SET subject = '֪ͨ' WHERE subject = '通知'");
      store.run("UPDATE messages SET snippet = '', has_attachments = 1 WHERE id = ?", cron);
      store.run("UPDATE texts SET text = 'cron 未命名附件' WHERE message = ?", cron);
      store.run("PRAGMA user_version = 7");
    });
    const label = trial.mail.labels.create(OWNER, trial.mailbox, { name: "要紧" });
    // Given while the four orders are still one message. When they come apart, 订单三 must have the
    // label as well.
    trial.relabel("订单一", { add: [label.id] });
    const moved = await trial.heldAs("inbox", "订单四");
    await trial.remote.erase("inbox", moved.uid);
    await trial.remote.put("archive", moved.raw, [], store.now());

    await trial.kill();
    const arrived: string[] = [];
    trial.mail.onArrival(({ subject }) => arrived.push(subject));
    await trial.sync();
    const shown = trial.mail.messages.list(OWNER, { limit: 9 });
    // Only the inbox is listed here. 订单四 is missing because it was moved, and 通知 and 回执一 because
    // they were in the archive from the start.
    expect(shown.map(({ subject }) => subject)).toEqual(["cron", "回执二", "订单三", "订单二", "订单一"]);
    expect([trial.message("订单一").id, trial.message("订单四").place]).toEqual([first, "archive"]);
    expect(["通知", "回执一"].map((subject) => trial.message(subject).place)).toEqual(["archive", "archive"]);
    expect(trial.threadOf("订单三").labelIds).toContain(label.id);
    expect(trial.message("cron")).toMatchObject({ id: cron, snippet: "备份完成", hasAttachment: false });
    expect(arrived).toEqual([]);
  });

  test("what is changed while the line is cut survives a kill and arrives once, beside what was changed there", async () => {
    const trial = await start();
    for (const subject of ["加星", "归档", "删除"]) await trial.put(subject);
    await trial.connect();
    // Set on the server without our knowing, just before the line is cut. takeFlags keeps the bits
    // in which our flags differ from those last seen there and takes the others over, so this
    // \Seen joins our star instead of being lost or replacing it.
    await trial.remote.setFlags("inbox", (await trial.heldAs("inbox", "加星")).uid, ["\\Seen"]);
    trial.remote.setCut(true);
    trial.mail.messages.mark(OWNER, trial.message("加星").id, { starred: true, important: true });
    trial.relabel("归档", { remove: ["INBOX", "UNREAD"] });
    trial.mail.messages.move(OWNER, trial.message("删除").id, "bin");
    await expect(trial.sync()).rejects.toMatchObject({ kind: "unreachable" });
    expect(trial.mail.mailboxes.get(OWNER, trial.mailbox).syncError).toMatch(/无法连接/);
    // The text was stored when the mail was synced, so reading it needs no connection.
    expect((await trial.mail.messages.read(OWNER, trial.message("加星").id)).text).toBe("正文：加星");

    await trial.kill();
    trial.remote.setCut(false);
    await trial.sync();
    // A second round would show a change being sent twice, as a doubled mail in one of the
    // folders.
    await trial.sync();
    expect(await trial.onServer()).toEqual({ inbox: ["加星"], archive: ["归档"], bin: ["删除"] });
    expect((await trial.heldAs("inbox", "加星")).flags).toEqual(["\\Seen", "\\Flagged", "$Important"]);
    expect((await trial.heldAs("archive", "归档")).flags).toEqual(["\\Seen"]);
    expect(["inbox", "archive", "bin", "unread"].map(trial.list)).toEqual([["加星"], ["归档"], ["删除"], []]);
    expect(trial.mail.mailboxes.get(OWNER, trial.mailbox).syncError).toBeNull();
  });

  test("a folder with new UIDs: a waiting change reaches its own mail and no other", async () => {
    const trial = await start();
    for (const subject of ["甲", "乙"]) await trial.put(subject, { folder: "项目" });
    await trial.connect();
    const { id } = trial.message("甲");
    trial.mail.messages.move(OWNER, id, "bin");

    const mails = await trial.held("项目");
    await trial.remote.removeFolder("项目");
    // The new folder numbers its mails afresh, and in reverse order, so 乙 may now have the uid
    // that 甲 had. A move sent by the remembered uid would then bin the other mail.
    for (const { raw } of mails.reverse()) await trial.remote.put("项目", raw, [], trial.mail.store.now());
    await trial.sync();
    expect(await trial.onServer("项目")).toEqual({ bin: ["甲"], 项目: ["乙"] });
    expect([trial.message("甲").id, trial.list("archive")]).toEqual([id, ["乙"]]);
  });

  test("mail that another program has only marked as deleted outlives our moves and erasures", async () => {
    const trial = await start();
    // One lies in the folder that our mail is moved out of, the other in the one it is erased
    // from. An IMAP EXPUNGE that names no uids removes whatever is flagged as deleted, and would
    // take these along.
    for (const folder of ["inbox", "bin"])
      await trial.put(`别人标记的 ${folder}`, { folder, flags: ["\\Deleted"] });
    await trial.put("我删的");
    await trial.connect();
    const { thread } = trial.message("我删的");
    trial.relabel("我删的", { add: ["TRASH"] });
    await trial.sync();
    trial.mail.threads.erase(OWNER, [thread]);
    await trial.sync();

    for (const folder of ["inbox", "bin"]) {
      const held = await trial.held(folder);
      expect(held.map(({ subject }) => subject)).toContain(`别人标记的 ${folder}`);
      // Only mails marked by the other program may be left, so this also shows that our own has
      // gone from both folders.
      expect(held.filter(({ flags }) => !flags.includes("\\Deleted"))).toEqual([]);
      expect(trial.list(folder)).toEqual([]);
    }
  });

  test("a broken mail stops nothing, and a large one is fetched whole at its first opening and kept", async () => {
    const trial = await start();
    const content = randomBytes(200_000);
    const broken =
      "Subject: \0\xff\xfe\r\nContent-Type: multipart/mixed; boundary=\r\nDate: never\r\n\r\n--\r\n\0";
    // IMAP allows no NUL byte in a literal, so outside the demo the mail gets \x01 instead. Its
    // date header is unreadable, which leaves the time given here, one day after the epoch.
    await trial.remote.put(
      "inbox",
      Buffer.from(broken.replaceAll("\0", kind === "demo" ? "\0" : "\x01"), "latin1"),
      [],
      86_400_000,
    );
    await trial.put("大附件", {
      attachments: [{ filename: "图纸.bin", mimeType: "application/octet-stream", content }],
    });
    await trial.connect();
    expect(trial.list("inbox")).toHaveLength(2);
    const { id, hasAttachment, snippet } = trial.message("大附件");
    // Attachment and snippet are known right after the sync, before the mail has been fetched
    // whole.
    expect([hasAttachment, snippet]).toEqual([true, "正文：大附件"]);
    const isWhole = async () => {
      const [file] = (await trial.mail.messages.read(OWNER, id)).attachments;
      return (await trial.mail.files.read(file?.content as StoredFile)).equals(content);
    };

    // Cut, open and cut again: the first opening fails because the content is still only on the
    // server, the second fetches it, and the third succeeds without a line because it was kept.
    trial.remote.setCut(true);
    await expect(isWhole()).rejects.toMatchObject({ kind: "unreachable" });
    trial.remote.setCut(false);
    expect(await isWhole()).toBe(true);
    trial.remote.setCut(true);
    expect(await isWhole()).toBe(true);
    trial.remote.setCut(false);
    // Fetching the whole mail must not mark it as read on the server.
    expect((await trial.heldAs("inbox", "大附件")).flags).toEqual([]);
  });

  test("a large mail takes the place of the notice that a scanner had put there, and is not fetched anew when it moves", async () => {
    const trial = await start();
    const same = { date: new Date(trial.mail.store.now()), messageId: "<offer@example.com>" };
    const text = "报价见附件。".repeat(50);
    // The notice has the id and date of the real mail and its text with one sentence more, but no
    // file.
    await trial.put("报价", { ...same, text: `${text}附件还在扫描。` });
    await trial.connect();
    const { id } = trial.message("报价");
    // Asks by the id of the notice throughout, so finding the file later proves that the large
    // mail has renewed this very message.
    const files = async () =>
      (await trial.mail.messages.read(OWNER, id)).attachments.map(({ filename }) => filename);
    expect(await files()).toEqual([]);

    await trial.remote.erase("inbox", (await trial.heldAs("inbox", "报价")).uid);
    const file = { mimeType: "application/octet-stream", content: randomBytes(200_000) };
    await trial.put("报价", { ...same, text, attachments: [{ ...file, filename: "报价.bin" }] });
    await trial.sync();
    // renew forgets the small source of the notice when a large mail replaces it. Were it kept,
    // opening the message would go on showing a mail without files.
    expect(await files()).toEqual(["报价.bin"]);

    const { uid, raw } = await trial.heldAs("inbox", "报价");
    await trial.remote.erase("inbox", uid);
    // Folding a header over two lines changes the bytes but not the subject, so the moved mail
    // must still be recognised as the same.
    const foldedAnew = raw.toString("latin1").replace("Subject: ", "Subject:\r\n ");
    await trial.remote.put("archive", Buffer.from(foldedAnew, "latin1"), [], trial.mail.store.now());
    await trial.sync();
    // With the line cut, the file can only come from what the opening before the move has stored.
    trial.remote.setCut(true);
    expect([trial.message("报价").place, await files()]).toEqual(["archive", ["报价.bin"]]);
  });

  test("a move into a folder that is gone is put back, and says so", async () => {
    const trial = await start();
    await trial.put("留下");
    await trial.put("旧的", { folder: "项目" });
    await trial.connect();
    trial.mail.start();
    await trial.sync();
    const [label] = trial.mail.labels.list(OWNER, trial.mailbox);
    await trial.remote.removeFolder("项目");
    // The label stands for a folder that the server no longer has. The mail leaves the inbox here
    // at once, before the server has been asked, and comes back only when the push is refused.
    trial.relabel("留下", { add: [label?.id ?? ""] });
    expect(trial.list("inbox")).toEqual([]);

    const stored = () => trial.mail.mailboxes.get(OWNER, trial.mailbox);
    await expect.poll(() => stored().syncError).toMatch(/拒绝/);
    // TRYCREATE is the code with which an IMAP server says that the target folder does not exist.
    // The demo is left out of this check.
    if (kind !== "demo") expect(stored().serverWords).toMatch(/^NO \[TRYCREATE\] .*项目/);
    expect(trial.list("inbox")).toEqual(["留下"]);
    await trial.sync();
    expect([trial.mail.labels.list(OWNER, trial.mailbox), trial.list("archive")]).toEqual([[], []]);
    expect(await trial.onServer()).toEqual({ inbox: ["留下"] });
  });

  if (kind !== "poor")
    test("once started, mail comes and changes go without anybody asking", async () => {
      const trial = await start();
      await trial.connect();
      trial.mail.start();
      await trial.sync();
      const [mine, strangers] = [vi.fn(), vi.fn()];
      trial.mail.onChange(OWNER, mine);
      // Listens as another owner, who must hear nothing of what happens in this mailbox.
      trial.mail.onChange(OWNER + 1, strangers);
      // The first may be found by the round that follows the beginning of the watch.
      for (const subject of ["第一封", "第二封"]) {
        await trial.put(subject, { age: 0 });
        await expect.poll(() => trial.list("inbox")[0]).toBe(subject);
      }
      await expect.poll(() => mine.mock.calls.length).toBeGreaterThan(0);
      trial.relabel("第二封", { add: ["STARRED"] });
      await expect.poll(async () => (await trial.heldAs("inbox", "第二封")).flags).toEqual(["\\Flagged"]);
      expect(strangers).not.toHaveBeenCalled();
    });

  test("the round after a change finds what has come and gone, and lists the folder only if it must", async () => {
    const trial = await start();
    for (const subject of ["一", "二", "三"]) await trial.put(subject);
    await trial.connect();
    // Without the watch, whose signals would bring rounds of their own.
    const sync = createMailboxSync(
      {
        store: trial.mail.store,
        files: trial.mail.files,
        events: createEvents(),
        servers: createServers(trial.backend, trial.mail.store, trial.mail.files),
      },
      trial.mail.mailboxes.get(OWNER, trial.mailbox),
      false,
    );
    onTestFinished(() => sync.close());
    // The spy lets calls through to the real search and only records them, so the rounds work as
    // usual.
    const search = vi.spyOn(ImapFlow.prototype, "search");
    onTestFinished(() => search.mockRestore());
    // A star is pushed only to set off the round that follows it. What is awaited is not the star
    // but the list, which changes when that round has taken in what others did.
    async function star(subject: string, expected: string[]) {
      trial.relabel(subject, { add: ["STARRED"] });
      sync.pushSoon();
      await expect.poll(() => trial.list("inbox")).toEqual(expected);
    }

    await trial.put("四");
    await star("一", ["四", "三", "二", "一"]);
    // A mail that was only added must be found without a search for all mails of the folder.
    expect(search.mock.calls.filter(([query]) => query.all)).toEqual([]);
    // One mail goes and one comes, so the folder holds four as before. The number alone would hide
    // the loss of 二.
    await trial.remote.erase("inbox", (await trial.heldAs("inbox", "二")).uid);
    await trial.put("五");
    await star("三", ["五", "四", "三", "一"]);
  });

  if (kind === "full")
    test("a mail that the server cannot give keeps back no other", async () => {
      const trial = await start();
      for (const subject of ["一", "坏的", "三", "四"]) await trial.put(subject);
      const { uid } = await trial.heldAs("inbox", "坏的");
      const real = ImapFlow.prototype.fetch;
      // Passes on the real answers until the bad mail's turn, then breaks off the whole stream.
      // Mails behind it in the same request are lost with it and have to be asked for again.
      const spy = vi.spyOn(ImapFlow.prototype, "fetch").mockImplementation(async function* (
        this: ImapFlow,
        ...values
      ) {
        for await (const mail of real.apply(this, values)) {
          if (mail.uid === uid) throw new Error("NO [SERVERBUG]");
          yield mail;
        }
      });
      onTestFinished(() => spy.mockRestore());
      await trial.connect();
      expect(trial.list("inbox")).toEqual(["四", "三", "一"]);
    });

  if (kind !== "demo")
    test.each([
      ["a move", kind === "poor" ? "messageCopy" : "messageMove"],
      ["an append", "append"],
    ] as const)("%s whose answer is lost is not made twice", async (_, command) => {
      const trial = await start();
      await trial.put("删除");
      await trial.connect();
      trial.relabel("删除", { add: ["TRASH"] });
      await trial.mail.send(OWNER, trial.mailbox, { to: [trial.friend], subject: "发出", text: "好" });

      const real = ImapFlow.prototype[command] as (...values: unknown[]) => Promise<unknown>;
      // The command is really carried out, then the connection is closed and false returned, so
      // our side cannot tell that it succeeded. Only the first call is treated so; after the kill
      // the commands work normally.
      const spy = vi.spyOn(ImapFlow.prototype, command).mockImplementationOnce(async function (
        this: ImapFlow,
        ...values: unknown[]
      ) {
        await real.apply(this, values);
        this.close();
        return false as const;
      });
      onTestFinished(() => spy.mockRestore());
      await expect(trial.sync()).rejects.toMatchObject({ kind: "unreachable" });
      await trial.kill();
      await trial.sync();
      // The next round must recognise the mails that got there as the waiting ones. Sending again
      // would show as a second 发出 or 删除.
      expect(await trial.onServer()).toEqual({ sent: ["发出"], bin: ["删除"] });
      expect(["inbox", "sent", "bin"].map(trial.list)).toEqual([[], ["发出"], ["删除"]]);
    });
});
