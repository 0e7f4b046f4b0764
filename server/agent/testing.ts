/*
 * Helpers for tests that talk to the agent as its page does: they send a request, follow the run's
 * event stream to its end, then read the conversation again. `openThread` holds a conversation's
 * id and offers these steps as methods. The events serve only as a signal there, since the run
 * returned comes from the fresh reading.
 */
import type { AgentRun, AgentRunEvent, AgentRunItem, AgentTask, AgentThread } from "common/agent";
import type { startBackend } from "../testing";

type Server = Pick<ReturnType<typeof startBackend>, "app">;
type Account = ReturnType<ReturnType<typeof startBackend>["enter"]>;

export const itemsOf = <Type extends AgentRunItem["type"]>(run: AgentRun, type: Type) =>
  run.items.filter((item): item is Extract<AgentRunItem, { type: Type }> => item.type === type);

/**
 * Undefined when the run has no result, as after a failure or while it waits.
 */
export const answerOf = (run: AgentRun) => itemsOf(run, "result")[0]?.result.summary;

/** The events of a run as they come, until the server ends the stream. */
export async function* eventsOf(server: Server, { token }: Account, run: string, after = 0) {
  // `after` is a cursor: a caller who already holds a run asks only for what came later.
  const response = await server.app.request(`/api/agent-workspace/runs/${run}/events?after=${after}`, {
    headers: { Authorization: `Bearer ${token}` },
  });
  let rest = "";
  for await (const piece of response.body?.pipeThrough(new TextDecoderStream()) ?? []) {
    // A piece may end in the middle of an event. What follows the last blank line is kept for the
    // next piece: `data: {"a"` waits in `rest` until `:1}` and a blank line complete it.
    const blocks = (rest + piece).split("\n\n");
    rest = blocks.pop() ?? "";
    // A run that takes its time also gets signs of life, which are no events.
    for (const block of blocks.filter((block) => block !== ":"))
      yield JSON.parse(block.replace("data: ", "")) as AgentRunEvent;
  }
}

/** A conversation as the page holds it. `say`, `decide` and `retry` give the run once it has ended or waits. */
export async function openThread(server: Server, me: Account, start: object | string = {}) {
  // A string is the id of an existing conversation, and an object is the body for a new one.
  const id: string =
    typeof start === "string" ? start : (await me("POST /agent-workspace/threads", start)).body.id;
  const read = async (): Promise<AgentThread> => (await me(`GET /agent-workspace/threads/${id}`)).body;

  function lastOf(thread: AgentThread): AgentRun {
    const run = thread.runs?.at(-1);
    // Fails at once with the thread's content, which tells more than a later error about
    // undefined.
    if (!run) throw new Error(`No run in ${JSON.stringify(thread)}`);
    return run;
  }

  // Takes the request's promise, so sending, retrying and deciding all wait in the same way.
  async function follow(answer: Promise<{ body: AgentThread }>) {
    const run = lastOf((await answer).body);
    for await (const _event of eventsOf(server, me, run.id, run.eventCursor));
    return lastOf(await read());
  }

  // `task` is spread last and can override the approval mode.
  const send = (input: string, task: Partial<AgentTask> = {}) =>
    me(`POST /agent-workspace/threads/${id}/runs`, { input, approvalMode: "auto_safe", ...task });

  return {
    id,
    read,
    send,
    last: async () => lastOf(await read()),
    say: (input: string, task?: Partial<AgentTask>) => follow(send(input, task)),
    retry: (run: AgentRun) => follow(me(`POST /agent-workspace/runs/${run.id}/retry`)),
    decide(run: AgentRun, decision = "confirmed") {
      // The last confirmation, because a run may have asked before.
      const { confirmationId } = itemsOf(run, "confirmation").at(-1) ?? {};
      return follow(me(`POST /agent-workspace/confirmations/${confirmationId}`, { decision }));
    },
  };
}
