import type { Address, MailFields } from "../mime/types";
import { DEMO_DOMAIN } from "./demo-domain";
import { demoPicture } from "./demo-pictures";

export interface Letter extends Partial<MailFields> {
  subject: string;
  hoursAgo: number;
  /** A role or a path; the inbox when absent. */
  folder?: string;
  unread?: boolean;
  starred?: boolean;
  /** Letters of one name answer each other, in the order of their times. */
  thread?: string;
}

// All of them live at the demonstration domain, so that an answer to them can be sent.
const person = (name: string, local: string): Address => ({ name, address: `${local}@${DEMO_DOMAIN}` });
const LIN = person("林晓雯", "lin.xiaowen");
const CHEN = person("陈志远", "chen.zhiyuan");
const ZHOU = person("周敏", "zhou.min");
const WANG = person("王海涛", "wang.haitao");
const SUN = person("孙悦", "sun.yue");

const file = (filename: string, mimeType: string, text: string) => ({
  filename,
  mimeType,
  content: Buffer.from(text),
});

export const NOTICE: Letter = {
  hoursAgo: 0,
  unread: true,
  from: person("演示邮箱", "notice"),
  subject: "这是演示邮箱：任何邮件都不会离开本机",
  text: `你好！\n\n这个邮箱只存在于本机，里面的人物和邮件都是虚构的，任何邮件都不会离开这台机器。\n\n你可以放心地阅读、搜索、加星标、删除和回复。它只能给 @${DEMO_DOMAIN} 的地址发信，发往其他地址会被拒绝。\n\n要收发真实的邮件，请添加你自己的邮箱。`,
};

/** Without a sender a letter is the user's own. */
const LAUNCH: Letter[] = (
  [
    [
      LIN,
      "各位好，\n\n星河项目计划在下月 18 日上线。请在本周五前确认各自模块的排期，有风险的地方直接回复这封邮件。\n\n晓雯",
    ],
    [CHEN, "后端接口已经完成八成，支付回调还在联调，预计下周三提测。"],
    [undefined, "收到。前端这边没有问题，我会在提测前把埋点补齐。"],
    [
      ZHOU,
      "测试至少需要五个工作日。如果下周三提测，回归的时间会很紧，建议先把登录和下单两条主流程给到我们。",
    ],
    [CHEN, "可以，这两条流程下周一先提测，其余的周三。"],
    [undefined, "那我把灰度方案整理一下：先放 5% 的用户，观察两天再全量。"],
    [LIN, "灰度方案没问题。请在明天下班前确认回滚步骤和值班名单，我要汇总给管理层。\n\n谢谢！"],
    [undefined, "晓雯你好，\n\n回滚步骤我已经写好了，值班名单还差"],
  ] as const
).map(([from, text], at, all) => ({
  thread: "launch",
  hoursAgo: 1.5 + (all.length - 1 - at) ** 2,
  subject: `${at ? "Re: " : ""}星河项目上线排期确认`,
  text,
  ...(from
    ? { from, cc: [LIN, CHEN, ZHOU].filter((other) => other !== from) }
    : { to: [LIN], cc: [CHEN, ZHOU] }),
  folder: from ? "inbox" : at === all.length - 1 ? "drafts" : "sent",
  unread: at === all.length - 2,
}));

const picture = (name: string) => `https://${DEMO_DOMAIN}/pictures/${name}.png`;

const singles = (): Letter[] => [
  {
    hoursAgo: 3,
    unread: true,
    starred: true,
    from: WANG,
    subject: "请审批：第三季度差旅报销单",
    text: "你好，\n\n附件是第三季度的差旅报销明细，合计 8,460 元。财务本周五截止收单，请尽快审批。\n\n王海涛",
    attachments: [
      file("差旅报销明细.csv", "text/csv", "\ufeff事项,金额\r\n机票,4280\r\n住宿,3360\r\n市内交通,820\r\n"),
      file("报销说明.txt", "text/plain", "两次出差均为客户现场支持，发票已交前台。\n"),
    ],
  },
  {
    hoursAgo: 5,
    unread: true,
    from: person("远山周刊", "weekly"),
    subject: "远山周刊第 48 期：把一天过得从容一些",
    headers: {
      "List-Unsubscribe": `<mailto:unsubscribe@${DEMO_DOMAIN}?subject=unsubscribe>`,
      Precedence: "bulk",
    },
    html: `<style>.card{max-width:600px;margin:auto}.card h2{font-size:17px}@media (max-width:480px){.card h1{font-size:20px}}</style>
<div class="card"><img src="${picture("cover")}" width="600" alt="远山"><h1>把一天过得从容一些</h1>
<p>本期我们聊聊怎样给日程留白，以及三个值得坚持的小习惯。</p><h2>一、先做最难的那件事</h2>
<p>上午的两个小时留给需要专注的工作，邮件和消息放到之后集中处理。</p>
<img src="${picture("morning")}" width="600" alt="清晨"><h2>二、每周回顾一次</h2>
<p>周五花二十分钟看看完成了什么，下周最重要的三件事是什么。</p>
<p style="color:#667085;font-size:13px">你收到这封邮件，是因为订阅了远山周刊。</p></div>`,
  },
  {
    hoursAgo: 8,
    unread: true,
    from: person("", "88201314"),
    subject: "周末回家吃饭吗",
    text: "这周六你爸过生日，有空就回来吃晚饭，不用买东西。天冷了，记得加衣服。",
  },
  {
    hoursAgo: 20,
    from: person("青禾招聘", "jobs"),
    headers: { "Reply-To": `sun.yue@${DEMO_DOMAIN}` },
    subject: "面试安排：前端工程师候选人（周四 14:00）",
    text: "你好，\n\n候选人的二面安排在周四 14:00，三楼小会议室。时间不合适的话请直接回复，邮件会转给孙悦。",
  },
  {
    hoursAgo: 27,
    starred: true,
    from: SUN,
    subject: "团建照片来啦",
    html: `<p>上周爬山的照片挑了一张最好看的：</p><p><img src="data:image/png;base64,${demoPicture("hike").toString("base64")}" alt="山顶"></p><p>另一张在附件里。</p>`,
    attachments: [{ filename: "山顶远景.png", mimeType: "image/png", content: demoPicture("view") }],
  },
  {
    hoursAgo: 31,
    from: person("Emma Clarke", "emma.clarke"),
    subject: "Partnership call next Tuesday",
    text: "Hi,\n\nThanks for the introduction last week. Could we have a call next Tuesday at 10:00 to go through the proposal?\n\nBest regards,\nEmma",
  },
  {
    hoursAgo: 45,
    from: person("赵一鸣", "zhao.yiming"),
    headers: { "List-Id": `<frontend.${DEMO_DOMAIN}>`, "List-Post": `<mailto:frontend@${DEMO_DOMAIN}>` },
    subject: "[前端小组] 下次分享的主题投票",
    text: "下次分享有两个候选主题：长列表的性能，或者无障碍设计。欢迎大家在群组里留言。",
  },
  {
    hoursAgo: 60,
    folder: "项目/星河",
    from: CHEN,
    subject: "星河项目接口文档（第二版）",
    text: "接口文档更新了订单查询和退款两部分，字段变化都已标出。",
  },
  {
    hoursAgo: 130,
    folder: "项目/星河",
    from: ZHOU,
    subject: "星河项目测试用例评审纪要",
    text: "评审通过 86 条用例，另有 7 条需要补充边界条件。",
  },
  {
    hoursAgo: 200,
    folder: "项目",
    from: LIN,
    subject: "明年的项目规划草案",
    text: "草案列了三个方向，下月的例会上我们逐个讨论。",
  },
  {
    hoursAgo: 75,
    folder: "sent",
    to: [WANG],
    subject: "会议室预订",
    text: "海涛，麻烦帮我预订周三下午的大会议室，谢谢。",
  },
  {
    hoursAgo: 300,
    folder: "archive",
    starred: true,
    from: person("安居公寓", "apartment"),
    subject: "租房合同续签确认",
    text: "续签的合同已经生效，租期一年，租金不变。",
  },
  {
    hoursAgo: 50,
    folder: "spam",
    unread: true,
    from: person("幸运抽奖中心", "lucky"),
    subject: "恭喜您获得万元大奖",
    text: "您已被抽中一等奖，请先支付手续费领取。",
  },
  { hoursAgo: 90, folder: "bin", from: SUN, subject: "午饭吃什么", text: "楼下新开了一家面馆，中午一起去？" },
];

const BOOKS = ["历史", "科普", "小说", "旅行", "设计"];
const WORK = ["订单列表改版", "搜索性能优化", "消息中心重构", "数据看板", "权限梳理", "移动端适配"];

/** What comes again and again, and fills the later pages. */
const ROUTINES: ((turn: number) => Omit<Letter, "hoursAgo">)[] = [
  (turn) => ({
    from: turn % 2 ? CHEN : ZHOU,
    subject: `第 ${40 - turn} 周工作周报`,
    text: `本周完成了${WORK[turn % 6]}，下周开始${WORK[(turn + 5) % 6]}。目前没有阻塞的问题。`,
  }),
  (turn) => ({
    from: person("青禾银行", "no-reply.bank"),
    subject: `交易提醒：支出 ${68 + turn * 37} 元`,
    text: `您尾号 6021 的账户支出 ${68 + turn * 37} 元，详情请查看本期账单。`,
  }),
  (turn) => ({
    from: person("飞鸿快递", "no-reply.express"),
    subject: `您的包裹已签收（单号 FH${730_215 + turn * 113}）`,
    text: `包裹已放入小区快递柜，取件码 ${4100 + turn * 57}。`,
  }),
  (turn) => ({
    from: person("拾光书店", "books"),
    headers: { "List-Unsubscribe": `<mailto:unsubscribe@${DEMO_DOMAIN}>` },
    subject: `${BOOKS[turn % 5]}类图书限时优惠，满 ${100 + turn * 10} 减 30`,
    text: `本周${BOOKS[turn % 5]}类新书到店，会员另享九折。`,
  }),
  (turn) => ({
    from: turn % 2 ? LIN : SUN,
    subject: `会议纪要：${WORK[turn % 6]}第 ${4 - Math.floor(turn / 6)} 次评审`,
    text: `会议确定了${WORK[turn % 6]}的范围和负责人，遗留的两个问题下次继续讨论。`,
  }),
];

const routines = (): Letter[] =>
  ROUTINES.flatMap((write, at) =>
    Array.from({ length: 23 }, (_, turn) => ({
      ...write(turn),
      hoursAgo: 52 + turn * 168 + at * 31,
      unread: turn === 0 && at % 2 === 1,
    })),
  );

export const demoLetters = () => [...LAUNCH, ...singles(), ...routines()];
