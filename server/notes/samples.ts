import { extractNoteTags } from "common/note-tags";
import { format, subMinutes } from "date-fns";
import type { Backend } from "../core/backend";
import { QUICK_NOTE } from "./notes";

const TEXTS = [
  "把首页的加载时间压到了一秒以内，关键是先画框架再等数据。#工作/产品",
  "地铁上想到的：提醒不该只按时间，也可以按地点触发。#灵感",
  "## 周会记录\n\n- 时间：周一上午十点\n- 结论：灰度先放 **10%**，观察两天\n- 下一步：\n  - 补监控\n  - 写回滚步骤\n\n#工作/会议",
  "> 慢就是稳，稳就是快。\n\n写代码也一样，先把边界想清楚。#读书/摘录",
  "《置身事内》第三章读完。地方政府既是裁判又是运动员，这个视角解释了很多事。 #读书",
  "晚饭试了番茄牛腩：牛腩先焯水，番茄炒出沙再炖四十分钟，汤汁拌饭一绝 🍅 #生活/做饭",
  "跑了 5 公里，配速 5′40″。膝盖没有不舒服，下周可以加到 6 公里。#健康/跑步",
  "孩子今天自己系好了鞋带，高兴得在门口跳了半天。#家",
  "客户反馈导出的表格在旧版软件里打不开，先查编码：`utf-8` 要带 BOM。#工作",
  "- [ ] 续签通行证\n- [x] 订高铁票\n- [ ] 找人照看猫\n\n#旅行 #家",
  "睡前复盘：今天被打断了七次，其实只有两次真的着急。明天把消息提醒关掉试试。#复盘",
  "看到一篇讲排版的好文章 https://example.com/typography 行高比字号更重要。#设计 #灵感",
  "雨停了，阳台上的茉莉开了第一朵。",
  "三个问题：\n1. 用户真的需要这个功能吗\n2. 不做会怎样\n3. 最小的做法是什么\n\n#工作/产品 #复盘",
  "~~下周搬家~~ 改到月底，先把书装箱。#生活",
];

/** In minutes; a busy day, some quiet ones, a week without any. */
const PAUSES = [35, 190, 12, 860, 1500, 75, 240, 3100, 48, 560, 20, 1440, 10_080, 95, 410, 130, 2900];

const at = <T>(items: readonly T[], index: number) => items[index % items.length] as T;

/** Fills an account with the stream of someone who has kept notes for long, the same one each time. */
export function addSampleNotes(backend: Backend, user: number, { notes: count = 200 }) {
  const notes = backend.data.collection(QUICK_NOTE);
  let time = backend.clock.now();
  // Thousands of notes still lie within some years.
  const pace = Math.min(1, 2000 / count);
  const times = Array.from({ length: count }, (_, index) => {
    time = subMinutes(time, at(PAUSES, index) * pace);
    return format(time, "yyyy-MM-dd HH:mm:ss");
  }).reverse();

  return backend.data.transaction(() => {
    const ids: number[] = [];
    for (const [index, created_at] of times.entries()) {
      const earlier = ids[index - 9];
      const text = at(TEXTS, index * 7 + Math.floor(index / TEXTS.length));
      const content =
        index % 13 === 12 && earlier ? `${text}\n\n接着上次：[[note:${earlier}|之前的想法]]` : text;
      const is_daily = index % 10 === 3;
      const note = notes.insert(user, {
        content,
        tags: extractNoteTags(content),
        created_at,
        updated_at: created_at,
        pinned: index === count - 3,
        deleted_at: null,
        is_daily,
        daily_date: is_daily ? created_at.slice(0, 10) : null,
      });
      ids.push(note.id);
    }
    return { notes: ids };
  });
}
