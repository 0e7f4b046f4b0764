/*
 * Takes one owner through a failed sending, a retry under the same key, a changed text under that
 * key, and then a new key or none.
 */
import { expect, test } from "vitest";
import { createSendOnce } from "./createSendOnce";

test("a mail that comes again under its key goes once, and a changed one does not follow unasked", async () => {
  const sent: string[] = [];
  let isDown = true;
  const sendOnce = createSendOnce(async (_, { body }: { body: string }) => {
    await null;
    if (isDown) throw new Error("down");
    return sent.push(body);
  });
  const send = (body: string, key?: string) => sendOnce(1, { body }, key);

  await expect(send("收到", "a")).rejects.toThrow("down");
  isDown = false;
  // A changed text may go here because the first sending failed. Both calls share one promise,
  // hence 1 twice.
  expect(await Promise.all([send("收到。", "a"), send("收到。", "a")])).toEqual([1, 1]);
  await expect(send("收到，谢谢", "a")).rejects.toMatchObject({ status: 409 });
  await send("收到，谢谢", "b");
  await send("收到，谢谢");
  expect(sent).toEqual(["收到。", "收到，谢谢", "收到，谢谢"]);
});
