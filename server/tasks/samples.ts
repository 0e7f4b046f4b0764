import { priorityOf } from "common/task-codes";
import type { Level, RepeatRule } from "common/tasks";
import { addDays, format } from "date-fns";
import type { Backend } from "../core/backend";
import { createFolders } from "./folders";
import { createLists } from "./lists";
import { EMPTY_TODO, TODO } from "./records";
import { createSections } from "./sections";

const FOLDERS = ["工作", "生活"];
const SECTIONS = ["本周", "等待中", "以后再说"];

interface SampleList {
  name: string;
  color: string;
  folder?: string;
  tags: string[];
  titles: string[];
  steps: string[];
}

const LISTS: SampleList[] = [
  {
    name: "产品迭代",
    color: "#3b82f6",
    folder: "工作",
    tags: ["工作", "工作/会议"],
    titles: [
      "确认新版首页的设计稿",
      "修复 Android 端启动时的闪退",
      "整理第三季度的需求池",
      "给测试同学补一份边界用例",
      "和后端对齐接口的字段与错误码，顺便确认灰度发布的时间和回滚办法",
      "写发布说明",
      "复盘上周的线上故障",
    ],
    steps: ["列出要点", "发给相关的人过目", "根据意见修改"],
  },
  {
    name: "家庭事务",
    color: "#10b981",
    folder: "生活",
    tags: ["家"],
    titles: [
      "预约孩子的疫苗接种",
      "交物业费",
      "换净水器滤芯",
      "给爸妈订体检",
      "买洗衣液和纸巾",
      "修阳台的灯",
    ],
    steps: ["打电话问时间", "带上证件", "拍照留底"],
  },
  {
    name: "周报与复盘",
    color: "#f59e0b",
    folder: "工作",
    tags: ["工作/周报"],
    titles: ["写周报", "更新项目进度表", "准备周五分享会的提纲", "汇总客户反馈", "核对本月工时"],
    steps: ["收集数据", "写初稿", "发给主管"],
  },
  {
    name: "读书计划",
    color: "#8b5cf6",
    tags: ["学习"],
    titles: ["读《思考，快与慢》第三章", "整理《置身事内》的笔记", "还图书馆的书", "挑下个月要读的书"],
    steps: ["划出重点", "写一段感想"],
  },
  {
    name: "客户跟进",
    color: "#ef4444",
    folder: "工作",
    tags: ["工作", "工作/会议"],
    titles: ["回复王经理的报价邮件", "寄出盖好章的合同", "约李总下周见面", "催一下尾款", "准备演示环境"],
    steps: ["确认对方的时间", "准备材料", "会后发纪要"],
  },
  {
    name: "健身",
    color: "#84cc16",
    folder: "生活",
    tags: ["健康/运动"],
    titles: ["慢跑五公里", "预约私教课", "买一双新跑鞋", "量体重"],
    steps: ["热身十分钟", "拉伸"],
  },
  {
    name: "旅行准备",
    color: "#06b6d4",
    folder: "生活",
    tags: ["家", "旅行"],
    titles: ["订去成都的高铁票", "办港澳通行证续签", "列行李清单", "找人照看猫", "查景区的预约规则"],
    steps: ["比较价格", "下单", "把订单发到家庭群"],
  },
  {
    name: "财务",
    color: "#6366f1",
    tags: ["家"],
    titles: ["核对信用卡账单", "报销上月的差旅费", "续车险", "整理发票"],
    steps: ["下载电子发票", "填单提交"],
  },
];

const IN_THE_INBOX = {
  tags: ["家"],
  titles: ["把雨伞还给小陈", "问问宽带续费", "给妹妹挑生日礼物", "查一下周末的天气", "记下咖啡店的名字"],
  steps: ["发消息问一下"],
};

/** In days from today. */
const DUE = [0, 1, -3, 2, 0, 5, null, 9, -12, 0, 3, null, 16, 1, 30, 6, -1, null, 45];
const SOURCES = ["手动", "手动", "邮件", "手动", "微信"];
const RULES: RepeatRule[] = ["daily", "weekdays", "weekly", "monthly"];
const DESCRIPTION =
  "## 背景\n\n本周内要有结论，**先问清楚再动手**。\n\n- [x] 已收集资料\n- [ ] 找相关的人确认";

const at = <T>(items: readonly T[], index: number) => items[index % items.length] as T;
/** Keeps names apart once they come round again. */
const again = (name: string, round: number) => (round > 0 ? `${name}（${round + 1}）` : name);

/**
 * Fills an account with tasks as a busy user has them, the same ones each time. `tasks` counts steps too, which a
 * fifth of the tasks have.
 */
export function addSampleTasks(backend: Backend, user: number, { lists: listCount = 8, tasks = 120 }) {
  const todos = backend.data.collection(TODO);
  const { lists, inboxOf } = createLists(backend);
  const folders = createFolders(backend);
  const { sections } = createSections(backend);
  const now = backend.clock.now();
  const dayFromNow = (days: number) => format(addDays(now, days), "yyyy-MM-dd");
  const minutesAgo = (minutes: number) => new Date(now.getTime() - minutes * 60_000).toISOString();

  return backend.data.transaction(() => {
    const folderIds = new Map(FOLDERS.map((name) => [name, folders.create(user, name).id]));
    const filled = Array.from({ length: listCount }, (_, index) => {
      const { name, color, folder, ...sample } = at(LISTS, index);
      const { id } = lists.insert(user, {
        name: again(name, Math.floor(index / LISTS.length)),
        color,
        folder_id: folderIds.get(folder ?? "") ?? null,
        sort_order: index,
        inbox: false,
      });
      const inSections =
        index % 4 === 0
          ? SECTIONS.map((name, sort_order) => sections.insert(user, { list_id: id, name, sort_order }).id)
          : [];
      return { ...sample, id, sections: inSections };
    });
    const inbox = { ...IN_THE_INBOX, id: inboxOf(user).id, sections: [] };

    let made = 0;
    for (let index = 0; made < tasks; index++) {
      const list = index % 10 === 9 ? inbox : (filled[index % filled.length] ?? inbox);
      const turn = Math.floor(index / Math.max(filled.length, 1));
      const due = at(DUE, index);
      const completed = index % 11 < 3;
      const importance: Level = index % 4 === 0 ? "high" : "low";
      const urgency: Level = index % 5 === 0 ? "high" : "low";
      const created_at = minutesAgo(index * 11 + 60);
      const task = todos.insert(user, {
        ...EMPTY_TODO,
        title: again(at(list.titles, turn), Math.floor(turn / list.titles.length)),
        description: index % 6 === 1 ? DESCRIPTION : null,
        importance,
        urgency,
        priority: priorityOf(importance, urgency),
        start_date: due !== null && index % 9 === 0 ? dayFromNow(due - 2) : null,
        due_date: due === null ? null : dayFromNow(due),
        due_time: due !== null && index % 3 === 1 ? `${9 + (index % 10)}:30`.padStart(5, "0") : null,
        reminder: due !== null && index % 9 === 1 ? "15m" : null,
        repeat_rule: due !== null && !completed && index % 17 === 4 ? at(RULES, index) : null,
        tags: [at(SOURCES, index), ...(index % 3 === 0 ? [] : [at(list.tags, turn)])].join(","),
        list_id: list.id,
        section_id: index % 3 === 2 ? null : (list.sections[turn % SECTIONS.length] ?? null),
        sort_order: index,
        pinned: index % 40 === 4,
        completed,
        completed_at: completed ? minutesAgo(index) : null,
        created_at,
        updated_at: created_at,
      });
      made++;
      const steps = index % 5 === 2 ? list.steps.slice(0, tasks - made) : [];
      for (const [sort_order, title] of steps.entries()) {
        const done = completed || sort_order === 0;
        todos.insert(user, {
          ...EMPTY_TODO,
          title,
          list_id: list.id,
          parent_id: task.id,
          sort_order,
          completed: done,
          completed_at: done ? minutesAgo(index) : null,
          created_at,
          updated_at: created_at,
        });
      }
      made += steps.length;
    }
    return { lists: filled.map(({ id }) => id) };
  });
}
