/*
 * Tests how files travel: through the download addresses, through the calls that name them, and
 * into the raw mail that is sent. Each test starts its own server, enters a user and connects a
 * mailbox, then speaks to the file routes with `read` and `upload` and to the procedures with
 * `me.rpc`. Mail arrives through `receive`; what goes out is taken from the demo server's `sent`
 * and parsed again. The contents `small` and `large` are random, so that comparing bytes tells one
 * file from another.
 */
import { randomBytes } from "node:crypto";
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { DAY_MS } from "common/days";
import PostalMime from "postal-mime";
import { expect, onTestFinished, test, vi } from "vitest";
import { demoPicture } from "../mail";
import { createCaller } from "./caller";
import { API } from "./paths";
import { readThread } from "./reading";
import { at, startWebmail, type User } from "./testing";

const [small, large] = [randomBytes(1000), randomBytes(2_000_001)];
const attached = (filename: string, content: Buffer) => ({ filename, mimeType: "image/svg+xml", content });

async function read({ request }: User, path: string, headers?: HeadersInit) {
  const response = await request(`${API}/${path}`, { headers });
  return {
    status: response.status,
    headers: response.headers,
    bytes: Buffer.from(await response.arrayBuffer()),
  };
}

const upload = ({ request }: User, key: string, content: Uint8Array, size = content.length) =>
  request(`${API}/uploads/${key}?size=${size}`, { method: "POST", body: Buffer.from(content) });

test("a thread tells of its files without their bytes, which come by their address to their owner alone", async () => {
  const server = startWebmail();
  const [me, other] = [await server.enter(), await server.enter("other")];
  await me.connect();
  const { attachments } = await me.receive({
    attachments: [attached("小.svg", small), attached("大.svg", large)],
  });
  expect(attachments.map(({ filename, size }) => [filename, size])).toEqual([
    ["小.svg", 1000],
    ["大.svg", 2_000_001],
  ]);
  // The small file alone has 1000 bytes, so not even that one can be inside a text shorter than
  // this.
  expect(JSON.stringify(attachments).length).toBeLessThan(1000);

  for (const [index, content] of [small, large].entries()) {
    const { headers, bytes } = await read(me, `files/${attachments[index]?.attachmentId}`);
    expect(bytes.equals(content)).toBe(true);
    expect([headers.get("Content-Type"), headers.get("Content-Disposition")]).toEqual([
      "application/octet-stream",
      expect.stringMatching(/^attachment/),
    ]);
  }
  const [first] = attachments;
  const address = `files/${first?.attachmentId}`;
  // Three ways to miss: another user's read is made with their own owner id and finds no file, a
  // `user` in the query that is not the signed-in one is refused with 401, and index 99 points at
  // no file.
  expect((await read(other, address)).status).toBe(404);
  expect((await read(me, `${address}?user=${other.main.userId}`)).status).toBe(401);
  expect((await read(me, "files/1/99")).status).toBe(404);
});

test("a thread that is too long shows its newest mails and all drafts whole, and of the others the beginning and the files", async () => {
  const server = startWebmail();
  const me = await server.enter();
  await me.connect();
  // One line is 30 times the sign and a space plus a line break, 61 characters. The old mail thus
  // has 610,000, the newest 4,270,000 and the draft 100,007, which together pass the 4,500,000
  // given to `readThread`; without the old mail they stay below it.
  const long = (sign: string, lines: number) => `${`${sign} `.repeat(30)}\n`.repeat(lines);
  const first = await me.receive({ text: long("旧", 10_000), attachments: [attached("小.svg", small)] });
  const answer = { inReplyTo: first.messageId };
  const short = await me.receive({ ...answer, text: "短" });
  const newest = await me.receive({ ...answer, text: long("新", 70_000) });
  const draft = { threadId: first.threadId, message: `<p>${"稿".repeat(100_000)}</p>` };
  await me.rpc.drafts.create.mutate(draft);

  const steps: string[] = [];
  // Taken before the spy replaces it, so that the mock still does the real read and merely notes
  // when it begins and ends.
  const { read: readMail } = server.mail.messages;
  vi.spyOn(server.mail.messages, "read").mockImplementation((owner, id) => {
    steps.push(`${id} begins`);
    return readMail(owner, id).finally(() => steps.push(`${id} ends`));
  });
  const caller = createCaller(server.backend, me.main.userId, new AbortController().signal);
  const { messages } = await readThread(caller, Number(first.threadId), 4_500_000);
  const [beginning, ...whole] = messages.map(({ decodedBody }) => decodedBody);
  expect(beginning?.length).toBeLessThan(21_000);
  expect(beginning).toMatch(/只显示开头.*\s+旧 旧 /);
  expect(whole).toEqual([short.decodedBody, newest.decodedBody, draft.message]);
  // The old mail's first read begins after the newest's has ended, so the newest is served first.
  expect(steps.indexOf(`${first.id} begins`)).toBeGreaterThan(steps.indexOf(`${newest.id} ends`));
  const { bytes } = await read(me, `files/${messages[0]?.attachments[0]?.attachmentId}`);
  expect(bytes.equals(small)).toBe(true);
});

test("large mails that their server does not hand out wait for it side by side, and hide no other", async () => {
  const server = startWebmail();
  const me = await server.enter();
  await me.connect();
  const { id, threadId, messageId } = await me.receive({ text: "一" });
  for (const text of ["二", "三"]) await me.receive({ text, inReplyTo: messageId });
  // The two later mails lose their stored source, so reading them depends on the server, which is
  // now made slow.
  server.mail.store.run("DELETE FROM sources WHERE message > ?", Number(id));
  server.mail.demo.troubles.set(me.main.userId, { delay: 60_000 });
  const start = setTimeout;
  let [waiting, mostAtOnce] = [0, 0];
  // Waits of 10 seconds or more are counted while they last and cut to 1 ms; shorter ones pass
  // unchanged. Two waits that overlap bring `waiting` to 2, while one after the other would not
  // bring it above 1.
  vi.stubGlobal("setTimeout", (run: () => void, wait: number) => {
    if (wait < 10_000) return start(run, wait);
    mostAtOnce = Math.max(mostAtOnce, ++waiting);
    return start(() => {
      waiting--;
      run();
    }, 1);
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  const { messages } = await me.rpc.mail.get.query({ id: threadId });
  // The first mail kept its source and is whole; the others show their beginning and a notice
  // instead of failing the thread.
  expect(messages.map(({ decodedBody }) => decodedBody)).toEqual([
    expect.stringMatching(/>一\s*</),
    expect.stringMatching(/>二….*暂时无法取回/s),
    expect.stringMatching(/>三….*暂时无法取回/s),
  ]);
  expect(mostAtOnce).toBe(2);
});

test("a picture inside a mail is shown from an address of its own, and a reply takes it along", async () => {
  const server = startWebmail();
  const me = await server.enter();
  await me.connect();
  const part = (contentId: string, content: Buffer) => ({
    ...attached("p", content),
    mimeType: "image/png",
    contentId,
  });
  // One real picture, one part that calls itself a PNG but holds SVG text, and one `cid` that no
  // part has. The false PNG ends in 404 below, as `picture` goes by the bytes.
  const { id, decodedBody } = await me.receive({
    html: '<img src="cid:a@x"><img src="cid:b@x"><img src="cid:gone@x">',
    attachments: [part("a@x", demoPicture("a")), part("b@x", Buffer.from("<svg onload=f()>"))],
  });
  const { processedHtml } = await me.rpc.mail.processEmailContent.mutate({
    html: decodedBody,
    shouldLoadImages: false,
    messageId: id,
  });
  // An address stands in HTML with `&amp;`, which must become `&` before it can be requested. The
  // missing `cid` yields no address, hence two results for three images.
  const addresses = Array.from(processedHtml.matchAll(/src="([^"]+)"/g), ([, address = ""]) => address);
  const shown = await Promise.all(addresses.map((address) => me.request(address.replace("&amp;", "&"))));
  expect(shown.map(({ status, headers }) => [status, headers.get("Content-Type")])).toEqual([
    [200, "image/png"],
    [404, expect.anything()],
  ]);

  await me.rpc.mail.send.mutate({
    to: [{ email: at("bob").address }],
    subject: "Re",
    message: "",
    originalMessage: decodedBody,
    replyToMessageId: id,
  });
  const [sent] = server.mail.demo.sent(me.main.userId);
  const received = await PostalMime.parse(sent?.raw ?? "");
  // The quoted text names the picture by its `cid`, so the sent mail has to bring the part with
  // that id itself.
  expect(received.html).toContain('src="cid:a@x"');
  const picture = received.attachments.find(({ contentId }) => contentId === "<a@x>");
  expect(Buffer.from(picture?.content as ArrayBuffer).equals(demoPicture("a"))).toBe(true);
});

test("a picture that is put into a text is a part of its draft and of its mail, and stays in a template", async () => {
  const server = startWebmail();
  const me = await server.enter();
  await me.connect();
  await upload(me, "shot.png", demoPicture("a"));
  const message = `<p>看</p><img src="${API}/uploads/shot.png?user=${me.main.userId}" style="max-width: 100%">`;
  const { id } = await me.rpc.drafts.create.mutate({ subject: "截图", message });
  // A second save with the same id gives just `to`; the text must survive it.
  await me.rpc.drafts.create.mutate({ id, to: at("bob").address });
  expect(await me.rpc.drafts.get.query({ id })).toMatchObject({ content: message, attachments: [] });

  await me.rpc.mail.send.mutate({
    to: [{ email: at("bob").address }],
    subject: "截图",
    message,
    draftId: id,
  });
  const [sent] = server.mail.demo.sent(me.main.userId);
  const { html, attachments } = await PostalMime.parse(sent?.raw ?? "");
  // On sending, the upload's address turns into a `cid`, because a recipient could not open an
  // address that needs the user's session.
  expect(html).toContain('src="cid:shot.png"');
  expect(attachments).toMatchObject([
    { contentId: "<shot.png>", disposition: "inline", filename: "image-1.png" },
  ]);
  const { template } = await me.rpc.templates.create.mutate({ name: "截图", body: message });
  // The template holds the bytes themselves, so it does not depend on the upload.
  expect(template.body).toContain(`src="data:image/png;base64,${demoPicture("a").toString("base64")}"`);
});

test("an uploaded file is named by drafts and mails, also while it is on its way, and goes once nothing holds it", async () => {
  const server = startWebmail();
  const me = await server.enter();
  await me.connect();
  const onDisk = () => readdirSync(join(server.backend.folder, "uploads")).length;
  const named = (key: string) => ({
    name: `${key}.pdf`,
    type: "application/pdf",
    size: 1,
    lastModified: 0,
    key,
  });
  const save = (keys: string[], id?: string) =>
    me.rpc.drafts.create.mutate({ id, subject: "扫描", attachments: keys.map(named) });

  // 1000 bytes come where 2000 were announced: the upload is refused, and so is a draft that names
  // it.
  expect((await upload(me, "cut", small, 2000)).status).toBe(400);
  await expect(save(["cut"])).rejects.toThrow("cut.pdf");
  // Without `await`, so that the draft below names the key while the upload may still be running;
  // that save has to succeed.
  const uploading = upload(me, "scan", large);
  const { id } = await save(["scan"]);
  expect([(await uploading).status, (await upload(me, "scan", large)).status]).toEqual([200, 200]);
  await upload(me, "unused", small);
  // `scan`, though sent twice, and `unused` make two; the broken `cut` has left nothing.
  expect(onDisk()).toBe(2);

  await me.rpc.drafts.create.mutate({ id, message: "<p>见附件</p>" });
  const [file] = (await me.rpc.drafts.get.query({ id })).attachments;
  // The page claimed a size of 1; the draft tells the true length.
  expect(file).toMatchObject({ filename: "scan.pdf", size: large.length, key: "scan" });
  await me.rpc.mail.send.mutate({
    to: [{ email: at("bob").address }],
    subject: "扫描",
    message: "",
    draftId: id,
  });
  const [sent] = server.mail.demo.sent(me.main.userId);
  const { attachments } = await PostalMime.parse(sent?.raw ?? "");
  expect(attachments.map(({ content }) => Buffer.from(content as ArrayBuffer).equals(large))).toEqual([true]);

  // Counted after the sending, so that the drop by one is `unused` alone. The clearing may still
  // be running when `tick` returns, hence the poll.
  const before = onDisk();
  server.passTime(DAY_MS);
  server.mail.tick();
  await expect.poll(onDisk).toBe(before - 1);
  expect((await read(me, "uploads/scan")).bytes.equals(large)).toBe(true);
  expect((await read(me, "uploads/unused")).status).toBe(404);
});
