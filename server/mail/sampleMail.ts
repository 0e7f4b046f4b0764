const TOPICS = ["项目周报", "会议纪要", "报销单据", "产品评审", "客户来信", "值班安排", "版本发布"];
const SENTENCES = [
  "本周的工作已经按计划完成，详细情况请看下面的说明。",
  "请在周五下班前确认时间安排，有问题可以随时联系我。",
  "上次讨论的方案已经更新，主要调整了交付的顺序。",
  "Please find the figures for the last quarter below.",
  "如果没有别的意见，我们下周一就开始执行。",
];

/** It stands in the body of every hundredth sample, and in no other. */
export const RARE_WORD = "鲸鱼";

const base64 = (text: string) => Buffer.from(text).toString("base64");

/** For filling a mailbox: about 3 kB each, numbered from 1. Every fifth answers the one before it. */
export function sampleMail(number: number, to: string, time: number): Buffer {
  const isReply = number % 5 === 0;
  const first = isReply ? number - 1 : number;
  const lines = Array.from({ length: 28 }, (_, line) => SENTENCES[(number + line) % SENTENCES.length]);
  const body = [`第 ${number} 封。`, ...lines, number % 100 === 1 ? RARE_WORD : ""].join("\n");
  return Buffer.from(
    [
      `From: =?UTF-8?B?${base64(`同事 ${number % 40}`)}?= <colleague${number % 40}@example.com>`,
      `To: ${to}`,
      `Subject: =?UTF-8?B?${base64(`${isReply ? "Re: " : ""}${TOPICS[first % TOPICS.length]} ${first}`)}?=`,
      `Date: ${new Date(time).toUTCString()}`,
      `Message-ID: <sample-${number}@example.com>`,
      ...(isReply ? [`In-Reply-To: <sample-${first}@example.com>`] : []),
      "MIME-Version: 1.0",
      "Content-Type: text/plain; charset=utf-8",
      "Content-Transfer-Encoding: base64",
      "",
      base64(body).replace(/.{76}/g, "$&\r\n"),
      "",
    ].join("\r\n"),
  );
}
