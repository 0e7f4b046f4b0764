import type { AssistantAnswer, AssistantMessage } from "common/webmail";
import { useEffect, useRef, useState } from "react";
import { acceptWithZone } from "@/core/acceptWithZone";
import { API, withUser } from "../../../core/rpc";

const FAILED = "AI 请求失败";

type Entry = AssistantMessage & AssistantAnswer;

export interface Topic {
  threadId: string | null;
  connectionId: string | undefined;
}

async function requestAnswer(entries: Entry[], topic: Topic, signal: AbortSignal): Promise<AssistantAnswer> {
  const messages = entries.map(({ role, content }) => ({ role, content }));
  const response = await fetch(`${API}/assistant`, {
    method: "POST",
    headers: withUser({ "Content-Type": "application/json", Accept: acceptWithZone() }),
    body: JSON.stringify({ messages, ...topic }),
    signal,
  }).catch(() => {
    throw new Error("无法连接邮箱服务，请检查网络后重试");
  });
  // What stands between us and the server answers with a page.
  const { error, ...answer } = await response.json().catch(() => ({ error: FAILED }));
  if (!response.ok || error) throw new Error(typeof error === "string" ? error : FAILED);
  return answer;
}

/** Lives as long as its component, and takes a running request with it. */
export function useConversation(topic: Topic) {
  const [conversation, setConversation] = useState<Entry[]>([]);
  const [isPending, setIsPending] = useState(false);
  const [error, setError] = useState("");
  const request = useRef<AbortController>(undefined);
  useEffect(() => () => request.current?.abort(), []);

  async function ask(question: string) {
    const asked: Entry[] = [...conversation, { role: "user", content: question }];
    setConversation(asked);
    setIsPending(true);
    setError("");
    request.current = new AbortController();
    try {
      const answer = await requestAnswer(asked, topic, request.current.signal);
      setConversation([...asked, { role: "assistant", ...answer }]);
    } catch (failure) {
      setError((failure as Error).message || FAILED);
    }
    setIsPending(false);
  }

  return { conversation, isPending, error, ask };
}
