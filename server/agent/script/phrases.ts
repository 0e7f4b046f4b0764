/*
 * Answers a fixed set of phrases by calling the agent's tools, without a model. `PHRASES` ties
 * each pattern to a play, which is either plain text or a generator: it yields a call, is resumed
 * with that call's result, and at last returns the answer. Most plays read a date or a title out
 * of the line, then hand one call to `doing`, while the longer ones make several calls and build
 * their text from the results. `HELP` is made from the same table.
 */
import { toLocalDateText } from "common/days";
import { readTypedTask, stripQuickAddPhrases } from "common/typed-tasks/readTypedTask";
import { addDays, format, max, parseISO } from "date-fns";
import type { Row } from "../../agent-tools";
import { Refusal } from "../../core/http";
import type { ToolResult } from "../runs/results";
import { PAGE_NAMES } from "../tools/workspace";

export interface Call {
  name: string;
  input: object;
}

/** Yields the calls that it wants made, gets their results, and returns its answer. */
export type Play = Generator<Call, string, ToolResult>;

interface Phrase {
  /** As the help lists it. */
  example?: string;
  /** Its first group is the subject. */
  pattern: RegExp;
  /**
   * Gets the pattern's first group. A plain string is enough where no tool is needed.
   */
  play(subject: string, now: Date): Play | string;
  writes?: boolean;
  /** Milliseconds between two pieces of the answer. */
  pace?: number;
  /** Thrown when the answer has been written. */
  failure?: Refusal;
}

/**
 * An error takes the place of the summary, so a refused call is never told as done.
 */
const report = ({ error, summary }: ToolResult) => (error ? `没有完成：${error}` : `${summary}。`);

/**
 * The shortest play: one call, whose result comes back as the value of `yield` and is turned into
 * the answer.
 */
function* doing(name: string, input: object): Play {
  return report(yield { name, input });
}

/** Reads the line as quick add does: the same words make the same task. */
function addTask(line: string, now: Date): Play {
  // Where reading takes every word as a date or tag and leaves no title, the whole line becomes
  // the title. `parsed` may be missing, and the fields taken from it are then undefined.
  const { title, parsed, tags } = readTypedTask(line, now);
  const { due_date, due_time, repeat_rule, reminder } = parsed ?? {};
  return doing("create_task", { title: title || line, due_date, due_time, repeat_rule, reminder, tags });
}

/** Tomorrow morning where the line names no time. What the record cannot hold stays in its title. */
function addFollowup(line: string, now: Date): Play {
  const { title, parsed } = stripQuickAddPhrases(line, now);
  const { names_day, due_time, repeat_rule, reminder } = parsed ?? {};
  // A time alone counts as naming the day: 晚上8点 said at 10:00 means today at 20:00. Where only a
  // repeat or a reminder was read, without day or time, the parsed date is passed over for
  // tomorrow.
  const day = parsed && (names_day || due_time) ? parsed.due_date : toLocalDateText(addDays(now, 1));
  // Never earlier than now: 今天的合同 said at 10:00 gives 09:00, which is lifted to 10:00. The text
  // has no zone, so it is read as local time and written back as local time below.
  const due = max([parseISO(`${day}T${due_time ?? "09:00"}`), now]);
  return doing("add_followup", {
    title: repeat_rule || reminder ? line : title,
    due_at: format(due, "yyyy-MM-dd'T'HH:mm"),
  });
}

function addFeishuTask(line: string, now: Date): Play {
  // Only a day can be passed on here. 明天 周报 gives the title 周报 and a date, whereas 明天下午3点 周报 keeps
  // the full line as its title, so that the hour is not lost, and still sets the date.
  const { title, parsed } = stripQuickAddPhrases(line, now);
  const { names_day, due_date, due_time, repeat_rule, reminder } = parsed ?? {};
  return doing("feishu_create_task", {
    title: due_time || repeat_rule || reminder ? line : title,
    due_date: names_day ? due_date : undefined,
  });
}

/**
 * Gives an empty string for no rows, which `agenda` turns into 没有。 A row whose detail is empty or
 * false gets no brackets.
 */
const listed = (rows: Row[], detail: (row: Row) => unknown) =>
  rows.map((row) => `- ${row.title}${detail(row) ? `（${detail(row)}）` : ""}`).join("\n");

function* agenda(_subject: string, now: Date): Play {
  const today = toLocalDateText(now);
  // Without a `from`, overdue tasks are included. Events get both ends and so stay within today.
  const tasks = yield { name: "list_tasks", input: { to: today } };
  const events = yield { name: "list_events", input: { from: today, to: today } };
  // Each section deals with its own error, so when one tool fails the other list is still shown.
  // The `cut` text, if there is one, follows the rows, and `trim` removes the line break left when
  // there is none.
  const section = (title: string, result: ToolResult, detail: (row: Row) => unknown) => {
    const body = result.error ? report(result) : listed(result.rows ?? [], detail) || "没有。";
    return `## ${title}\n${body}\n${result.cut ?? ""}`.trim();
  };
  return [
    `${format(now, "M 月 d 日")}的安排：`,
    section("日程", events, ({ start }) => start),
    section("今天和已逾期的待办", tasks, ({ due, start }) => due ?? start),
  ].join("\n\n");
}

function* search(query: string): Play {
  const found = yield { name: "search_content", input: { query } };
  // The excerpt is shown only where it says more than the title. After an error without rows,
  // trimming leaves just the report.
  return `${report(found)}\n\n${listed(found.rows ?? [], ({ title, excerpt }) => excerpt !== title && excerpt)}`.trim();
}

/** The subject is "#12", or words of a title that fit one task alone. */
const withTask = (tool: string) =>
  function* (subject: string): Play {
    // Only the number counts, and words after it are ignored: "#12 周报" is task 12.
    const id = /^#(\d+)/.exec(subject)?.[1];
    if (id) return yield* doing(tool, { id: Number(id) });
    const found = yield { name: "search_content", input: { type: "todo", query: subject } };
    const rows = found.rows ?? [];
    // An exact title wins over titles that merely contain the words, so 交房租 is found beside 交房租押金.
    // Two tasks with the very same title still count as ambiguous, and then every row found is
    // listed with its number.
    const exact = rows.filter(({ title }) => title === subject);
    const [task, other] = exact.length > 0 ? exact : rows;
    // A failed search also has no task, so the error is checked first, lest it be told as "not
    // found".
    if (!task) return found.error ? report(found) : `没有找到待办「${subject}」。`;
    if (other)
      return `有几项待办都符合，请改用编号，例如 #${task.id}：\n${listed(rows, ({ id }) => `#${id}`)}`;
    return yield* doing(tool, { id: task.id });
  };

/** A script cannot do a task, so it does not tick it off. */
function* handOver(subject: string, now: Date): Play {
  const id = Number(subject);
  const task = yield { name: "read_content", input: { type: "todo", id } };
  if (task.error) return report(task);
  const today = toLocalDateText(now);
  // The date is taken from the text of the record. Without such a line it is "", which sorts
  // before any date, so an undated task counts as one to be moved to today.
  const due = /^截止：(\S+)/m.exec(task.text ?? "")?.[1] ?? "";
  const limit = "脚本不会真的去做这件事，只会把没有日期或已逾期的待办安排到今天。";
  // Dates written as yyyy-MM-dd sort as text in the order of time: "2026-05-03" is less than
  // "2026-05-04", so that task is moved, while one due today or later is left alone.
  if (due >= today || !task.text?.startsWith("状态：未完成")) return `${limit}这一项不需要改动。`;
  return limit + (yield* doing("update_task", { id, due_date: today }));
}

function* plan(_subject: string, now: Date): Play {
  const today = toLocalDateText(now);
  const titles = ["查看今天的待办", "查看今天的日程"];
  const done: ToolResult[] = [];
  // The number of results in `done` marks the current step. After one result the first step is
  // completed or blocked and the second in progress; after two, none is left open.
  const progress = (): Call => {
    const steps = titles.map((title, place) => {
      const result = done[place];
      if (!result) return { title, status: place === done.length ? "in_progress" : "pending" };
      return {
        title,
        status: result.error ? "blocked" : "completed",
        evidence: result.error ?? result.summary,
      };
    });
    return { name: "update_plan", input: { steps } };
  };
  // Must keep the order of `titles`, since a result is matched to its step by place. A tool's
  // error marks its step as blocked and the loop goes on.
  for (const name of ["list_tasks", "list_events"]) {
    yield progress();
    done.push(yield { name, input: { from: today, to: today } });
  }
  yield progress();
  return `计划已走完，步骤在「查看过程」里。${done.map(report).join("")}`;
}

const SLOW_ANSWER = [
  "这是一段故意写得很慢的回答，可以趁现在试试停止生成、刷新页面或断开网络。",
  ...Array.from({ length: 8 }, (_, place) => `${place + 1}. 这是第 ${place + 1} 行，它只会出现一次。`),
  "回答到此结束。",
].join("\n");

/**
 * The subject must begin with something other than a space, colon or comma, so 添加待办 alone does not
 * match, and 添加待办：买牛奶 gives 买牛奶. The separator may be missing, and the subject may run over
 * several lines. `words` goes into the expression unescaped, so it must hold no special
 * characters.
 */
const followedBy = (words: string) => new RegExp(`^${words}[\\s:：,，]*([^\\s:：,，].*)$`, "s");

/**
 * Each pattern is anchored at the start, so a phrase in the middle of a sentence is not taken as a
 * command. An entry without an `example` works but stays out of the help.
 */
export const PHRASES: Phrase[] = [
  { example: "今天有什么安排", pattern: /^今天有什么安排/, play: agenda },
  { example: "查找 …", pattern: followedBy("查找"), play: search },
  {
    example: "添加待办 …",
    pattern: followedBy("添加待办"),
    play: addTask,
    writes: true,
  },
  { example: "完成待办 …", pattern: followedBy("完成待办"), play: withTask("complete_task"), writes: true },
  { example: "删除待办 …", pattern: followedBy("删除待办"), play: withTask("trash_task"), writes: true },
  {
    example: "记一下 …",
    pattern: followedBy("记一下"),
    play: (content) => doing("create_note", { content }),
    writes: true,
  },
  {
    example: "提醒我跟进 …",
    pattern: followedBy("提醒我跟进"),
    play: addFollowup,
    writes: true,
  },
  {
    example: "在飞书创建任务 …",
    pattern: followedBy("在飞书创建任务"),
    play: addFeishuTask,
    writes: true,
  },
  {
    example: "打开日历",
    pattern: new RegExp(`^打开\\s*(${Object.values(PAGE_NAMES).join("|")}|待办)[。！]?$`),
    // The pattern also lets 待办 through, which is no full title. Comparing beginnings finds 待办清单
    // for it, and a full title finds itself.
    play: (name) =>
      doing("navigate_to", {
        page: Object.entries(PAGE_NAMES).find(([, title]) => title.startsWith(name))?.[0],
      }),
  },
  { pattern: /^请推进待办\s*#(\d+)/, play: handOver, writes: true },
  { example: "演示计划", pattern: /^演示计划/, play: plan },
  { example: "演示慢速回答", pattern: /^演示慢速回答/, play: () => SLOW_ANSWER, pace: 250 },
  {
    example: "演示失败",
    pattern: /^演示失败/,
    play: () => "这段回答会在中途失败，已经写出的内容会保留",
    failure: new Refusal(502, "【演示】这是脚本故意制造的失败。"),
  },
];

/**
 * `flatMap` drops the phrases without an example.
 */
export const HELP = [
  "还没有设置 AI 模型，现在回答你的是一段脚本（非 AI）。它会真的读写你的记录，但只认得这些说法：",
  ...PHRASES.flatMap(({ example }) => (example ? `- ${example}` : [])),
].join("\n");
