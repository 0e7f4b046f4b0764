import { type AgentThread, isRunActive, isRunBusy } from "common/agent";
import { ArrowUp, SlidersHorizontal, Square } from "lucide-react";
import {
  type KeyboardEvent,
  type ReactNode,
  Suspense,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { useStore } from "zustand";
import { useAction } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import { useAssistantPrompt } from "@/core/navigation";
import { onPageHidden, useUnloadGuard } from "@/core/saving";
import { Badge, Button, isComposing, later, Notice } from "@/core/ui";
import { rememberVisit } from "../rules/address";
import { hasMessage } from "../rules/threads";
import { activeThreadOf } from "../state/createAgentStore";
import { useAgentState, useAgentStore } from "../state/store";
import type { Draft } from "./createDrafts";
import { abilityCount, type ComposerSettings, keepStandingChoices, readStandingChoices } from "./settings";

const SettingsDialog = later(() => import("./SettingsDialog"));
const ROUND =
  "ml-auto grid size-9 shrink-0 place-items-center rounded-full bg-accent text-on-accent transition-opacity disabled:opacity-30";

interface Props {
  newConversation?: boolean;
  onStarted?(thread: AgentThread): void;
  placeholder?: string;
  footerStart?: ReactNode;
}

const newPlace = (projectId: string | null) => `new:${projectId ?? "personal"}`;
const placeOf = (threadId: string) => `thread:${threadId}`;

/** Each conversation has a draft of its own; everything else starts afresh with the form. */
export function AgentComposer(props: Props) {
  const { draftOf } = useAgentStore();
  const place = useAgentState((state) =>
    props.newConversation ? newPlace(state.activeProjectId) : placeOf(state.activeThreadId ?? "new"),
  );
  const draft = draftOf(place);
  const prompt = useAssistantPrompt((asked) => asked.prompt);
  useLayoutEffect(() => {
    // It begins a conversation, to whose composer the page is on its way.
    if (!prompt || place !== newPlace(null)) return;
    // Asked for twice, it stands here already.
    if (!draft.getState().text.includes(prompt)) draft.add(prompt);
    useAssistantPrompt.setState({ prompt: "" });
  }, [prompt, place, draft]);
  return <AgentComposerForm key={place} {...props} draft={draft} />;
}

function AgentComposerForm({
  newConversation,
  onStarted,
  placeholder,
  footerStart,
  draft,
}: Props & { draft: Draft }) {
  const store = useAgentStore();
  const { text, sent, isPending } = useStore(draft);
  const runtime = useAgentState((state) => state.runtimeStatus);
  const runStatus = useAgentState((state) =>
    newConversation ? undefined : activeThreadOf(state)?.runs.at(-1)?.status,
  );
  const started = useAgentState((state) =>
    newConversation ? undefined : activeThreadOf(state)?.context?.metadata,
  );
  const [chosen, setChosen] = useState<
    Partial<ComposerSettings> & Pick<ComposerSettings, "thinking" | "approvalMode">
  >(readStandingChoices);
  const [isDialogOpen, setDialogOpen] = useState(false);
  const [sendError, setSendError] = useState("");
  const stop = useAction("停止失败，请重试", { inline: true });
  const input = useRef<HTMLTextAreaElement>(null);
  const inputId = useId();
  const settings = {
    skillId: started?.skillId ?? null,
    connectorIds: started?.connectorIds ?? [],
    ...chosen,
  };
  const isRunning = runStatus && isRunActive(runStatus);
  const canSend =
    text.trim() && !isPending && runtime?.ready !== false && !(runStatus && isRunBusy(runStatus));
  const isUnguarded = !runtime?.readOnly && settings.approvalMode === "full_access";

  useLayoutEffect(() => {
    if (!input.current) return;
    input.current.style.height = "";
    if (text) input.current.style.height = `${input.current.scrollHeight}px`;
  }, [text]);
  useUnloadGuard(draft.isFromHere() && (isPending || text.trim() !== ""));
  useEffect(() => onPageHidden(draft.flush), [draft]);
  const startedId = useRef("");
  useLayoutEffect(
    () => () => {
      draft.endWord();
      draft.flush();
      // What was typed while the first message was on its way goes on in the conversation that it started.
      const { text } = draft.getState();
      if (!startedId.current || !text.trim() || !draft.isFromHere()) return;
      store.draftOf(placeOf(startedId.current)).add(text);
      draft.type("");
    },
    [store, draft],
  );
  useLayoutEffect(() => {
    const end = input.current?.value.length ?? 0;
    // A browser puts the caret before a text that stands there from the start.
    input.current?.setSelectionRange(end, end);
  }, []);
  useEffect(() => {
    // On a phone the keyboard would cover the conversation, and an update waits while a field has the focus.
    if (
      !document.activeElement?.closest("input, textarea, [role=dialog]") &&
      matchMedia("(pointer: fine) and (min-width: 768px)").matches
    )
      input.current?.focus();
  }, []);

  async function goOnTo(thread: AgentThread, isStillHere = rememberVisit()) {
    await draft.wordEnded();
    if (!onStarted || !input.current || !isStillHere()) return;
    startedId.current = thread.id;
    onStarted(thread);
  }
  // The answer to a message may have been lost with a reload, or without a network.
  const arrivedIn = useAgentState(({ threads }) =>
    sent && !isPending ? threads.find((thread) => hasMessage(thread, sent.key))?.id : undefined,
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each message
  useEffect(() => {
    const thread = store.state.getState().threads.find(({ id }) => id === arrivedIn);
    if (thread) void draft.settle().then(() => goOnTo(thread));
  }, [arrivedIn]);

  async function send() {
    // A second Enter can come before the next render.
    if (!canSend || draft.getState().isPending) return;
    const { skillId, connectorIds, ...standing } = settings;
    const context = { metadata: { skillId, connectorIds } };
    const deliver = newConversation ? store.startTask : store.submitTask;
    const isStillHere = rememberVisit();
    setSendError("");
    stop.clearError();
    try {
      const thread = await draft.send((input, key) => deliver({ ...standing, input, context }, key));
      await goOnTo(thread, isStillHere);
    } catch (failure) {
      setSendError(messageOf(failure, "发送失败，请重试"));
    }
  }

  function onKeyDown(event: KeyboardEvent) {
    if (isComposing(event)) return;
    if (event.key === "Escape" && isRunning && !event.defaultPrevented) void stop.run(store.cancelRun);
    if (event.key !== "Enter" || event.shiftKey || isRunning) return;
    event.preventDefault();
    void send();
  }

  return (
    <div aria-busy={isPending} className="w-full space-y-2">
      <label
        htmlFor={inputId}
        className="block cursor-text rounded-2xl border border-line bg-raised p-2.5 shadow-sm transition-colors focus-within:border-line-strong"
      >
        <textarea
          ref={input}
          id={inputId}
          rows={1}
          aria-label={runStatus ? "继续对话" : "发送消息"}
          placeholder={placeholder ?? (runStatus ? "继续追问…" : "发送消息…")}
          value={text}
          onChange={({ target }) => draft.type(target.value)}
          onCompositionStart={draft.beginWord}
          onCompositionEnd={({ currentTarget }) => {
            // Some browsers report the finished word as typed only after this.
            draft.type(currentTarget.value);
            draft.endWord();
          }}
          onKeyDown={onKeyDown}
          className={`block max-h-56 w-full resize-none bg-transparent px-2 py-1.5 text-base outline-none placeholder:text-faint ${newConversation ? "min-h-16" : ""}`}
        />
        <span className="flex flex-wrap items-center gap-1.5">
          {footerStart}
          <Button
            kind="quiet"
            title="对话设置"
            aria-label={isUnguarded ? "完全自动" : "对话设置"}
            aria-expanded={isDialogOpen}
            icon={<SlidersHorizontal size={16} />}
            onClick={() => setDialogOpen(true)}
          >
            {isUnguarded && <span className="text-danger">完全自动</span>}
          </Button>
          {runtime?.readOnly && (
            <Badge title="了解功能、检索资料并引用来源回答；本阶段不修改业务数据">只读问答</Badge>
          )}
          {settings.thinking.enabled && <Badge tone="accent">深度思考</Badge>}
          {abilityCount(settings) > 0 && (
            <Badge title="在对话设置中管理技能与连接器">{abilityCount(settings)} 项能力</Badge>
          )}
          {isRunning ? (
            <button
              type="button"
              aria-label="停止生成"
              className={ROUND}
              disabled={stop.isBusy}
              aria-busy={stop.isBusy}
              onClick={() => stop.run(store.cancelRun)}
            >
              <Square size={13} fill="currentColor" />
            </button>
          ) : (
            <button type="button" aria-label="发送消息" className={ROUND} disabled={!canSend} onClick={send}>
              <ArrowUp size={18} />
            </button>
          )}
        </span>
      </label>
      {(sendError || stop.error) && <Notice tone="danger">{sendError || stop.error}</Notice>}
      <Suspense>
        {isDialogOpen && (
          <SettingsDialog
            settings={settings}
            onClose={() => setDialogOpen(false)}
            onChange={(next) => {
              keepStandingChoices(next);
              setChosen({ ...chosen, ...next });
            }}
          />
        )}
      </Suspense>
    </div>
  );
}
