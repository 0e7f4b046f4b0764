/*
 * Turns the importance and urgency of a form into one priority and steps it round a cycle, where
 * "high" at index 3 gives (3 + 1) % 4 = 0, which is "none".
 */
import { priorityOf, quadrantOf } from "common/task-codes";
import type { Priority } from "common/tasks";
import type { TodoDetailForm } from "../draft/todo-form";

const STEPS: Priority[] = ["none", "low", "medium", "high"];

export const formPriority = ({ importance, urgency }: Pick<TodoDetailForm, "importance" | "urgency">) =>
  priorityOf(importance, urgency);

export const nextPriority = (form: Pick<TodoDetailForm, "importance" | "urgency">) =>
  quadrantOf(STEPS[(STEPS.indexOf(formPriority(form)) + 1) % STEPS.length]);
