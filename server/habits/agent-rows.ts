import { type Habit, isWeekly, planDays } from "common/habits";
import { z } from "zod";
import { AGENT_RESOURCES, fieldsOf, matching, type Resource, toolRow } from "../agent-tools";
import { checkIn } from "./bodies";
import { createHabits } from "./habits";

function stateOf(habit: Habit) {
  const [period, unit] = isWeekly(habit) ? ["本周", "周"] : ["今日", "天"];
  return `${period} ${habit.today_count}/${habit.target_count}，连续 ${habit.streak} ${unit}${habit.archived ? "，已暂停" : ""}`;
}

function planOf(habit: Habit) {
  if (isWeekly(habit)) return "每周";
  const days = planDays(habit.frequency);
  return days.length === 7 ? "每天" : days.map((day) => `周${"日一二三四五六"[day]}`).join("、");
}

const resourceOf = (habit: Habit): Resource => ({
  id: habit.id,
  label: habit.name,
  url: `/habits?habit=${habit.id}`,
  text: () => `${stateOf(habit)}（${planOf(habit)}）\n${habit.description ?? ""}`,
});

export const HABIT_AGENT_ROWS = [
  AGENT_RESOURCES.row({
    type: "habit",
    kind: "习惯",
    search(backend, user, search) {
      const { habits, show } = createHabits(backend);
      const latestFirst = habits.list(user).toReversed();
      return matching(latestFirst, search, ({ name, description }) => [name, description]).map((habit) =>
        resourceOf(show(habit)),
      );
    },
    find(backend, user, id) {
      const { habits, show } = createHabits(backend);
      const habit = habits.get(user, id);
      return habit && resourceOf(show(habit));
    },
  }),
  toolRow({
    name: "tick_habit",
    label: "习惯打卡",
    description: "为一个习惯多记一次。不给日期就是今天，最早可以补记 29 天前。",
    input: z.object({ id: z.int().describe("习惯的 id"), date: checkIn.shape.date }),
    risk: "write",
    isCounting: true,
    capability: "kelvadore.calendar.write",
    prepare({ backend, user }, { id, date }) {
      const { find, today, expectOpen, record } = createHabits(backend);
      const habit = find(user, id);
      const day = date ?? today();
      expectOpen(habit, day);
      return {
        target: habit.name,
        fields: fieldsOf({ 习惯: habit.name, 日期: day }),
        revision: habit.revision,
        run: () => ({
          summary: `已为「${habit.name}」打卡，${stateOf(record(user, habit, day))}`,
          rows: [{ type: "habit", id, title: habit.name }],
        }),
      };
    },
  }),
];
