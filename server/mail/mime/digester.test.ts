/*
 * Digests the same mails before a thread is started, after it has ended and while it is ready, and
 * expects equal results.
 */
import { expect, test } from "vitest";
import { sampleMail } from "../sampleMail";
import { createDigester } from "./digester";

test("the thread gives what is parsed here, and ends when it is idle", async () => {
  const raws = [
    sampleMail(5, "me@example.com", 1e12),
    Buffer.from("Subject: \xd5\xc5\xce\xb0\r\n\r\n\xc7\xeb\xb2\xe9\xca\xd5", "latin1"),
    Buffer.alloc(0),
  ];
  const digester = createDigester({ idleMs: 0 });
  // No thread has been asked for yet, so this is the measure for the rest.
  const here = await digester.digestAll(raws);
  expect(here[1]).toMatchObject({ subject: "张伟", snippet: "请查收" });

  digester.expectMany();
  await expect.poll(digester.state).toBe("ended");
  expect(await digester.digestAll(raws)).toEqual(here);

  // The default idle time keeps this one ready.
  const lasting = createDigester();
  lasting.expectMany();
  await expect.poll(lasting.state).toBe("ready");
  expect([await lasting.digestAll(raws), lasting.state()]).toEqual([here, "ready"]);
});
