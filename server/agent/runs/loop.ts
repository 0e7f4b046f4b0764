import { setImmediate as nextTurn } from "node:timers/promises";
import { z } from "zod";
import type { Tool } from "../../agent-tools";
import type { Backend } from "../../core/backend";
import { createPace } from "../../core/createPace";
import { storeOnceRoom } from "../../core/disk-full";
import { Refusal } from "../../core/http";
import { type AssistantMessage, ShortOfRoom, type ToolOffer, TooMuchToRead } from "../../models";
import { createRuntime } from "../runtime";
import { createCalls } from "./calls";
import { createEndings, reasonOf } from "./endings";
import { createGrowingText, type GrowingText } from "./growing-text";
import type { Journal } from "./journal";
import { liveOf } from "./live";
import { createPermissions } from "./permissions";
import { createPrompts, type Share } from "./prompt";

const MOST_STEPS = 20;
/**
 * Each for when the model has refused the one before as too much. The earlier turns give way first: a model that has read a
 * part of a note writes the whole anew from that.
 */
const SMALLER_SHARES: Share[] = [
  { before: 1 / 4, results: 1 },
  { before: 1 / 4, results: 1 / 4 },
  { before: 1 / 16, results: 1 / 16 },
];
const NO_ROOM = "模型还没写出回答就达到了长度上限，请关闭思考再试，或请管理员调高最大输出 Token。";

/** In characters. */
const LONG_TEXT = 2000;

interface Answer {
  message: AssistantMessage;
  isCut: boolean;
}

const isEmpty = ({ content, tool_calls }: AssistantMessage) => !tool_calls?.length && !content.trim();

/** Local servers refuse a request for any pattern or long limit in it. `input` checks each call all the same. */
function offerOf({ name, description, input }: Tool): ToolOffer {
  const { $schema: _version, ...parameters } = z.toJSONSchema(input, {
    io: "input",
    override({ jsonSchema }) {
      delete jsonSchema.pattern;
      if ((jsonSchema.maxLength ?? 0) >= LONG_TEXT) delete jsonSchema.maxLength;
    },
  });
  return { name, description, parameters };
}

/** Goes on from what is stored, until the run is complete or waits for the user. */
async function work(backend: Backend, journal: Journal, signal: AbortSignal) {
  const { user } = journal;
  const runtime = createRuntime(backend);
  const permissions = createPermissions(backend);
  const perform = createCalls(backend, journal, signal);
  const promptFor = createPrompts(backend);
  const pace = createPace();
  let share: Share = { before: 1, results: 1 };
  const smaller = [...SMALLER_SHARES];

  function promptWith(share: Share) {
    const { instructions } = runtime.current();
    return promptFor(user, journal.run(), { instructions, said: journal.said(), share });
  }

  async function ask(share: Share, text: GrowingText, needsAllTokens = false): Promise<Answer> {
    const run = journal.run();
    const { model } = runtime.current();
    let isCut = false;
    const message = await model({
      purpose: "agent",
      messages: promptWith(share),
      tools: permissions.allowed(user, run.shown.context ?? {}).map(offerOf),
      thinking: run.task.thinking,
      signal,
      onText: text.grow,
      onCut() {
        isCut = true;
      },
      needsAllTokens,
    });
    return { message, isCut };
  }

  /**
   * Anew with less of the conversation, as far as that leaves room for a whole answer. Where none comes, half of one is the
   * answer, unless a longer text has taken its place by then.
   */
  async function askWithRoom({ half }: ShortOfRoom, text: GrowingText): Promise<Answer | undefined> {
    const halfStands = () => half?.content.trim() && half.content === text.latest();
    let prompt = JSON.stringify(promptWith(share));
    for (const less of smaller) {
      const before = prompt;
      prompt = JSON.stringify(promptWith(less));
      // Thoughts that have found no room behind a prompt find none behind the same one.
      if (half && isEmpty(half) && prompt === before) continue;
      try {
        const answer = await ask(less, text, true);
        if (halfStands() && (answer.isCut || isEmpty(answer.message))) break;
        text.finish(answer.message.content);
        return answer;
      } catch (error) {
        if (error instanceof TooMuchToRead || error instanceof ShortOfRoom) continue;
        if (halfStands()) break;
        throw error;
      }
    }
    return half && { message: half, isCut: true };
  }

  async function askModel(): Promise<Answer> {
    if (journal.said().filter(({ role }) => role === "assistant").length >= MOST_STEPS) {
      throw new Refusal(400, `这项任务用完了 ${MOST_STEPS} 个步骤仍未完成，请把它拆小一些再试。`);
    }
    const text = createGrowingText(journal, backend.clock, signal);
    try {
      return await ask(share, text);
    } catch (error) {
      const answer = error instanceof ShortOfRoom && (await askWithRoom(error, text));
      if (answer) return answer;
      const less = error instanceof TooMuchToRead && smaller.shift();
      if (!less) throw error;
      share = less;
      return askModel();
    } finally {
      text.finish();
    }
  }

  if (journal.run().shown.status === "queued") journal.emit({ type: "run.started" });
  while (true) {
    for (const call of journal.openCalls()) {
      if ((await perform(call)) === "asked") return;
      // An answer can have hundreds of calls, each of which is written to the disk.
      if (pace.isDue()) await pace.giveWay();
      signal.throwIfAborted();
    }
    const { message, isCut } = await askModel();
    signal.throwIfAborted();
    if (isEmpty(message)) throw new Refusal(502, isCut ? NO_ROOM : "模型没有给出回答，请重试。");
    journal.say(message);
    if (!message.tool_calls?.length) return createEndings(backend, journal).complete(isCut);
  }
}

/** Begins once the present request has its answer, so that the client gets all that follows as events. */
export function startLoop(backend: Backend, journal: Journal) {
  const { loops } = liveOf(backend);
  const controller = new AbortController();
  const { signal } = controller;
  loops.set(journal.id, { user: journal.user, controller });

  nextTurn(undefined, { signal })
    .then(() => work(backend, journal, signal))
    .catch((error) => {
      // Whoever aborts a loop also ends its run.
      if (signal.aborted) return;
      const reason = reasonOf(error);
      return storeOnceRoom(() => createEndings(backend, journal).fail(reason), signal);
    })
    .catch((error) => signal.aborted || console.error(error))
    .finally(() => {
      if (loops.get(journal.id)?.controller === controller) loops.delete(journal.id);
    });
}
