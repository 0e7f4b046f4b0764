import { setTimeout as wait } from "node:timers/promises";
import { parseMail } from "../mime/parseMail";
import { loadSanitizer } from "./loadSanitizer";

/** With what most newsletters are made of, and a snippet that is cut between two emoji. */
const SAMPLE = Buffer.from(`From: "Weekly" <weekly@example.com>
To: "Reader" <reader@example.com>
Subject: =?utf-8?B?5ZGo5YiK?=
Date: Mon, 4 May 2026 10:00:00 +0800
Message-ID: <1@example.com>
List-Unsubscribe: <https://example.com/off>
Content-Type: text/html; charset=utf-8

<html><head><style>
.card, td > a:hover { width: calc(100% - 8px); background: #fff url(https://example.com/a.png) no-repeat }
@media (max-width: 480px) { .card { display: none !important; border: 1px solid rgba(1, 2, 3, .5) } }
</style></head><body bgcolor="#f5f5f5"><table width="600" cellpadding="0"><tr>
<td class="card" style="padding:4px 2px;color:#333;font:13px/1.5 Arial,sans-serif;border-bottom:1px solid #eee">
<a href="https://example.com/?p=1"><img src="https://example.com/1.jpg" width="80" alt="封面"></a></td>
<td align="right" style="font-weight:bold;background-color:red">¥68.00&nbsp;优惠</td></tr></table><p>${"🎁".repeat(200)}</p></body></html>
`);

const ROUNDS = 40;
/** Long enough for a request that came during a round, and for those behind it. */
const PAUSE_MS = 20;

let hasBegun = false;

/**
 * Code is slow until it has run for a while: the first newsletter after a start would open in 0.4 s, later ones in 0.1 s.
 * So the server reads a sample again and again, between its other work, before anybody opens a mail.
 */
export async function warmUpReading() {
  if (hasBegun) return;
  hasBegun = true;
  const sanitizeMail = await loadSanitizer();
  for (let round = 0; round < ROUNDS; round++) {
    const { html } = await parseMail(SAMPLE);
    sanitizeMail(html, { remotePicture: (address) => ({ address }) });
    await wait(PAUSE_MS);
  }
}
