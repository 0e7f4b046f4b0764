/*
 * Turns a link with a task or a run in its query into an agent address, and goes there without
 * drawing anything. A task also yields a prompt, which is left in a shared store for the composer
 * to pick up. If the lookup fails, a toast says so and the agent's start page opens.
 */
import { useEffect } from "react";
import { useLocation, useNavigate } from "react-router";
import { agentWorkspaceApi, api } from "@/core/api";
import { messageOf } from "@/core/messageOf";
import { useAssistantPrompt } from "@/core/navigation";
import { useToast } from "@/core/ui";
import { threadAddress } from "./rules/address";

async function resolve(search: string): Promise<{ address: string; prompt?: string }> {
  const query = new URLSearchParams(search);
  // A missing parameter becomes 0 and a malformed one NaN; both are falsy and fall through to the
  // run.
  const todoId = Number(query.get("harnessTask"));
  const runId = query.get("harnessRun") ?? query.get("harnessRetry");
  if (todoId)
    return { address: "/agent", prompt: `请推进待办 #${todoId}「${(await api.todos.get(todoId)).title}」。` };
  if (!runId) return { address: "/agent" };
  const run = await agentWorkspaceApi.findRun(runId);
  return { address: threadAddress({ id: run.thread_id }) };
}

/** Leads from a task's panel to its conversation, or to a request that is ready to be sent. */
export default function HandOff() {
  const { search } = useLocation();
  const navigate = useNavigate();
  const toast = useToast();
  useEffect(() => {
    let isShown = true;
    resolve(search).then(
      ({ address, prompt }) => {
        if (!isShown) return;
        // Set before navigating, so that the prompt is waiting when the composer appears.
        if (prompt) useAssistantPrompt.setState({ prompt });
        // Replacing keeps this address out of the history; otherwise Back would land here and be
        // sent forward again.
        navigate(address, { replace: true });
      },
      (failure) => {
        if (!isShown) return;
        toast.error(messageOf(failure, "加载失败"));
        navigate("/agent", { replace: true });
      },
    );
    return () => {
      // An answer that comes after leaving, or after the query has changed, must not navigate any
      // more.
      isShown = false;
    };
  }, [search, navigate, toast]);
  return null;
}
