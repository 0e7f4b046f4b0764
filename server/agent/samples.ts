import type { Backend } from "../core/backend";
import { agentTask } from "./bodies";
import { createEndings } from "./runs/endings";
import { createJournal } from "./runs/journal";
import { createRuns } from "./runs/runs";
import { createThreads } from "./threads";

const TOPICS = ["本周的工作安排", "读书笔记", "旅行计划", "产品改版的风险", "家庭预算", "英语学习"];
const HOUR = 3_600_000;

const answerAbout = (topic: string, turn: number) =>
  `## ${topic}\n这是第 ${turn} 轮的示例回答，分成三点：\n- **先定目标**：写下做完之后是什么样子。\n- **再拆步骤**：每一步不超过 \`30 分钟\`。\n- **最后回顾**：在[待办](/todos)里勾掉做完的。`;

/** Finished conversations, an hour apart, stored as the loop stores them. Gives their ids, the latest first. */
export function addSampleThreads(backend: Backend, user: number, size: { threads: number; turns: number }) {
  let now = backend.clock.now().getTime() - size.threads * HOUR;
  const earlier = { ...backend, clock: { now: () => new Date(now) } };
  const { create, find } = createThreads(earlier);
  const { add } = createRuns(earlier);

  function addThread(_nothing: unknown, place: number) {
    now += HOUR;
    const { id } = create(user, { context: {}, projectId: null });
    const topic = `${TOPICS[place % TOPICS.length]} ${place + 1}`;
    for (let turn = 1; turn <= size.turns; turn++) {
      const task = agentTask.parse({ input: `帮我整理${topic}（第 ${turn} 轮）` });
      const journal = createJournal(earlier, user, add(user, find(user, id), { task, skill: null }).id);
      const content = answerAbout(topic, turn);
      journal.emit({
        type: "item.started",
        item: { type: "agent_message", id: journal.newItemId(), content },
      });
      journal.say({ role: "assistant", content });
      createEndings(earlier, journal).complete();
    }
    return `${id}`;
  }

  return backend.data.transaction(() => Array.from({ length: size.threads }, addThread).reverse());
}
