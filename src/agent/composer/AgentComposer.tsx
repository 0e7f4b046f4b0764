import { isRunActive, isRunBusy } from "common/agent";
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
import { useAction } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import { useAssistantPrompt } from "@/core/navigation";
import { useUnloadGuard } from "@/core/saving";
import { Badge, Button, isComposing, later, Notice } from "@/core/ui";
import { activeThreadOf } from "../state/createAgentStore";
import { useAgentState, useAgentStore } from "../state/store";
import {
  abilityCount,
  type ComposerSettings,
  keepStandingChoices,
  readApprovalMode,
  readThinkingSettings,
} from "./settings";

const SettingsDialog = later(() => import("./SettingsDialog"));
const ROUND =
  "ml-auto grid size-9 shrink-0 place-items-center rounded-full bg-accent text-on-accent transition-opacity disabled:opacity-30";

interface Props {
  newConversation?: boolean;
  onStarted?(): void;
  placeholder?: string;
  footerStart?: ReactNode;
}
interface Draft {
  text: string;
  pending: boolean;
}
const EMPTY: Draft = { text: "", pending: false };

/** Holds a draft for each conversation; everything else starts afresh with the form. */
export function AgentComposer(props: Props) {
  const key = useAgentState((state) =>
    props.newConversation
      ? `new:${state.activeProjectId ?? "personal"}`
      : `thread:${state.activeThreadId ?? "new"}`,
  );
  const [drafts, setDrafts] = useState<Record<string, Draft>>({});
  useUnloadGuard(Object.values(drafts).some(({ text, pending }) => pending || text.trim() !== ""));
  const prompt = useAssistantPrompt((asked) => asked.prompt);
  useLayoutEffect(() => {
    if (!prompt) return;
    setDrafts((all) => ({ ...all, [key]: { ...EMPTY, ...all[key], text: prompt } }));
    useAssistantPrompt.setState({ prompt: "" });
  }, [prompt, key]);
  return (
    <AgentComposerForm
      key={key}
      {...props}
      draft={drafts[key] ?? EMPTY}
      change={(next) => setDrafts((all) => ({ ...all, [key]: next(all[key] ?? EMPTY) }))}
    />
  );
}

function AgentComposerForm({
  newConversation,
  onStarted,
  placeholder,
  footerStart,
  draft,
  change,
}: Props & { draft: Draft; change(next: (draft: Draft) => Draft): void }) {
  const store = useAgentStore();
  const runtime = useAgentState((state) => state.runtimeStatus);
  const runStatus = useAgentState((state) =>
    newConversation ? undefined : activeThreadOf(state)?.runs.at(-1)?.status,
  );
  const started = useAgentState((state) =>
    newConversation ? undefined : activeThreadOf(state)?.context?.metadata,
  );
  const [chosen, setChosen] = useState<
    Partial<ComposerSettings> & Pick<ComposerSettings, "thinking" | "approvalMode">
  >(() => ({ thinking: readThinkingSettings(), approvalMode: readApprovalMode() }));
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
    draft.text.trim() && !draft.pending && runtime?.ready !== false && !(runStatus && isRunBusy(runStatus));
  const isUnguarded = !runtime?.readOnly && settings.approvalMode === "full_access";

  useLayoutEffect(() => {
    if (!input.current) return;
    input.current.style.height = "";
    if (draft.text) input.current.style.height = `${input.current.scrollHeight}px`;
  }, [draft.text]);
  // What was typed while the first message was on its way goes on in the conversation that this composer started.
  const typedAhead = useRef({ threadId: "", text: "" });
  typedAhead.current.text = draft.text;
  useLayoutEffect(
    () => () => {
      const { threadId, text } = typedAhead.current;
      if (text && threadId === store.state.getState().activeThreadId)
        useAssistantPrompt.setState({ prompt: text });
    },
    [store],
  );
  useEffect(() => {
    // On a phone the keyboard would cover the conversation, and an update waits while a field has the focus.
    if (
      !document.activeElement?.closest("input, textarea, [role=dialog]") &&
      matchMedia("(pointer: fine) and (min-width: 768px)").matches
    )
      input.current?.focus();
  }, []);

  async function send() {
    if (!canSend) return;
    const { skillId, connectorIds, ...standing } = settings;
    const task = { ...standing, input: draft.text.trim(), context: { metadata: { skillId, connectorIds } } };
    change(() => ({ text: "", pending: true }));
    setSendError("");
    stop.clearError();
    try {
      if (newConversation) typedAhead.current.threadId = (await store.startTask(task)).id;
      else await store.submitTask(task);
      change(({ text }) => ({ text, pending: false }));
      if (input.current) onStarted?.();
    } catch (failure) {
      change(({ text }) => ({ text: text || task.input, pending: false }));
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
    <div aria-busy={draft.pending} className="w-full space-y-2">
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
          value={draft.text}
          onChange={({ target: { value } }) => change((before) => ({ ...before, text: value }))}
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
