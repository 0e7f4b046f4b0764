import { expect, test } from "vitest";
import { wordsOfService } from "./wordsOfService";

const PASSWORD = 'abcd "efgh" ijkl';
const TOKEN = "ya29.a0AfB_byCq-mYw3pTz";
const base64 = (text: string) => Buffer.from(text).toString("base64");

test.each([
  ["NO [AUTHENTICATIONFAILED] 密码错误 (0.001 secs).", "NO [AUTHENTICATIONFAILED] 密码错误 (0.001 secs)."],
  [
    "535-5.7.8 Not accepted.\r\n535 5.7.8\t\u001b[31mSee\u202e https://example.com/",
    "535-5.7.8 Not accepted. 535 5.7.8 [31mSee https://example.com/",
  ],
  [`LOGIN me ${PASSWORD} failed`, "LOGIN me … failed"],
  ['LOGIN "me" "abcd \\"efgh\\" ijkl" failed', 'LOGIN "me" "…" failed'],
  ['line too long: LOGIN me abcd "efg', "line too long: LOGIN me …"],
  [`unknown: ${base64(PASSWORD)}`, "unknown: …"],
  [`unknown: PLAIN ${base64(`\0me\0${PASSWORD}`)} sorry`, "unknown: PLAIN …"],
  // Some leave out the middle of a long line.
  [`XOAUTH2 ${base64(`user=me\u0001auth=Bearer ${TOKEN}`).slice(0, 44)}...YXV0aD1C`, "XOAUTH2 …"],
  [`cut ...${base64(`\0me\0${PASSWORD}`).slice(3)}`, "cut ...…"],
  [`grant: refresh_token=${encodeURIComponent(PASSWORD)}&x=1`, "grant: refresh_token=…&x=1"],
  ["长".repeat(400), "长".repeat(300)],
])("%j is told as %j", (answer, words) => {
  expect(wordsOfService(answer, [PASSWORD, TOKEN, undefined])).toBe(words);
});
