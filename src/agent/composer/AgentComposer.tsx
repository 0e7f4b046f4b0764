/*
 * Takes a message, with its settings, and sends it as a new conversation or as the next turn of
 * the open one. The outer component finds the draft that belongs to the place and mounts the form
 * under that key; the text and the pending state live in the draft, outside the form. Sending goes
 * through the draft to the store, and then on to the conversation. While a run is active, the same
 * form offers to stop it.
 */
import { type AgentThread, isRunActive, isRunBusy } from "common/agent";
import {
  type KeyboardEvent,
  type ReactNode,
  Suspense,
  useEffect,
  useId,
  useLayoutEffect,
  useState,
} from "react";
import { useStore } from "zustand";
import { useAction } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import { useAssistantPrompt } from "@/core/navigation";
import { onPageHidden, useUnloadGuard } from "@/core/saving";
import { isComposing, later, Notice } from "@/core/ui";
import { rememberVisit } from "../rules/address";
import { statusOf } from "../rules/threads";
import { activeThreadOf } from "../state/createAgentStore";
import { useAgentState, useAgentStore } from "../state/store";
import { ComposerTools } from "./ComposerTools";
import { type Draft, draftPlaceOf, newDraftPlace } from "./createDrafts";
import { type ComposerSettings, keepStandingChoices, readStandingChoices } from "./settings";
import { mayTakeFocus, useMessageField } from "./useMessageField";
import { useStartedConversation } from "./useStartedConversation";

const SettingsDialog = later(() => import("./SettingsDialog"));

interface Props {
  /**
   * Starts a thread instead of continuing the active one. It also makes the form ignore the active
   * thread's settings and run status.
   */
  newConversation?: boolean;
  onStarted?(thread: AgentThread): void;
  placeholder?: string;
  footerStart?: ReactNode;
}

/** Each conversation has a draft of its own; everything else starts afresh with the form. */
export function AgentComposer(props: Props) {
  const { draftOf } = useAgentStore();
  // A conversation not yet begun has a draft per project, a begun one a draft per thread. As the
  // place is also the form's key, changing it clears dialog, errors and chosen settings, while the
  // text stays with its draft.
  const place = useAgentState((state) =>
    props.newConversation
      ? newDraftPlace(state.activeProjectId)
      : draftPlaceOf(state.activeThreadId ?? "new"),
  );
  const draft = draftOf(place);
  const prompt = useAssistantPrompt((asked) => asked.prompt);
  useLayoutEffect(() => {
    // It begins a conversation, to whose composer the page is on its way.
    if (!prompt || place !== newDraftPlace(null)) return;
    // Asked for twice, it stands here already.
    if (!draft.getState().text.includes(prompt)) draft.add(prompt);
    // Emptied once taken, so that the prompt is handed over a single time. Composers at any other
    // place return before this and leave it waiting. As a layout effect it runs before the browser
    // paints, so the form is not first seen without the text.
    useAssistantPrompt.setState({ prompt: "" });
  }, [prompt, place, draft]);
  return <AgentComposerForm key={place} {...props} draft={draft} />;
}

/** The choices for this message: those of the conversation, until others are made. */
function useMessageSettings(newConversation?: boolean) {
  // A new conversation has nothing to inherit, even if another thread is still active in the
  // store.
  const started = useAgentState((state) =>
    newConversation ? undefined : activeThreadOf(state)?.context?.metadata,
  );
  // `thinking` and `approvalMode` are present from the start, as the type demands. The skill and
  // the connectors may be absent, and then those of the conversation show through. Once chosen
  // they win, even when empty: with "a" inherited, a chosen `skillId` of null gives null, because
  // the spread copies it.
  const [chosen, setChosen] = useState<
    Partial<ComposerSettings> & Pick<ComposerSettings, "thinking" | "approvalMode">
  >(readStandingChoices);
  const settings: ComposerSettings = {
    skillId: started?.skillId ?? null,
    connectorIds: started?.connectorIds ?? [],
    ...chosen,
  };
  function changeSettings(change: Partial<ComposerSettings>) {
    keepStandingChoices(change);
    // Just the changed fields are added. Storing the whole of `settings` would freeze the
    // inherited skill and connectors as if they had been chosen here.
    setChosen({ ...chosen, ...change });
  }
  return [settings, changeSettings] as const;
}

function AgentComposerForm(props: Props & { draft: Draft }) {
  const { newConversation, onStarted, placeholder, footerStart, draft } = props;
  const store = useAgentStore();
  const { text, isPending } = useStore(draft);
  // A status that has not arrived counts as ready; only an explicit false blocks sending.
  const isReady = useAgentState((state) => state.runtimeStatus?.ready !== false);
  // Undefined for a new conversation or when there is no status, in which case neither the stop
  // button nor the wording for a follow-up appears.
  const runStatus = useAgentState((state) => (newConversation ? undefined : statusOf(activeThreadOf(state))));
  const [settings, changeSettings] = useMessageSettings(newConversation);
  const [isDialogOpen, setDialogOpen] = useState(false);
  const [sendError, setSendError] = useState("");
  const stop = useAction("停止失败，请重试", { inline: true });
  const field = useMessageField(text);
  const fieldId = useId();
  const goOnTo = useStartedConversation(draft, field, onStarted);
  const isRunning = runStatus !== undefined && isRunActive(runStatus);
  // Two separate tests look at the run: a busy one blocks sending here, an active one offers
  // stopping through `isRunning`.
  const canSend = text.trim() !== "" && !isPending && isReady && !(runStatus && isRunBusy(runStatus));

  // Spaces alone do not count as something to lose, but a message on its way does.
  useUnloadGuard(draft.isFromHere() && (isPending || text.trim() !== ""));
  // Returning what `onPageHidden` gives makes it the effect's cleanup when the draft changes or
  // the form goes.
  useEffect(() => onPageHidden(draft.flush), [draft]);

  async function send() {
    // A second Enter can come before the next render.
    if (!canSend || draft.getState().isPending) return;
    // The skill and the connectors travel in the context's metadata, the same place from which
    // `useMessageSettings` reads them back for a running conversation. The remaining settings go
    // at the top level.
    const { skillId, connectorIds, ...standing } = settings;
    const context = { metadata: { skillId, connectorIds } };
    const deliver = newConversation ? store.startTask : store.submitTask;
    // Taken before the first await, so that `goOnTo` can tell whether the user has since left.
    const isStillHere = rememberVisit();
    setSendError("");
    stop.clearError();
    try {
      // The draft supplies both the text and the key. Settings and context were fixed above, so
      // changes made while this waits do not affect the message being sent.
      const thread = await draft.send((input, key) => deliver({ ...standing, input, context }, key));
      await goOnTo(thread, isStillHere);
    } catch (failure) {
      // Covers a failure in moving on to the conversation as well as one in sending.
      setSendError(messageOf(failure, "发送失败，请重试"));
    }
  }

  function onKeyDown(event: KeyboardEvent) {
    // While a word is being composed, Enter and Escape belong to the input method, so neither may
    // send or stop anything.
    if (isComposing(event)) return;
    // A prevented Escape has already been used by something else, and must not stop the run as
    // well.
    if (event.key === "Escape" && isRunning && !event.defaultPrevented) void stop.run(store.cancelRun);
    // With Shift, or while a run is active, Enter keeps its usual effect and adds a line, so the
    // next message can be written during an answer.
    if (event.key !== "Enter" || event.shiftKey || isRunning) return;
    // Comes before the check in `send`, so Enter in an empty field adds no line either.
    event.preventDefault();
    void send();
  }

  return (
    <div aria-busy={isPending} className="w-full space-y-2">
      <label
        htmlFor={fieldId}
        // Whoever comes from the answer and presses one of its buttons writes next. A press of a key has no `detail`.
        onClickCapture={({ detail }) => detail > 0 && mayTakeFocus() && field.current?.focus()}
        className="block cursor-text rounded-2xl border border-line bg-raised p-2.5 shadow-sm transition-colors focus-within:border-line-strong"
      >
        <textarea
          ref={field}
          id={fieldId}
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
        <ComposerTools
          footerStart={footerStart}
          settings={settings}
          areSettingsOpen={isDialogOpen}
          onOpenSettings={() => setDialogOpen(true)}
          canSend={canSend}
          onSend={send}
          stop={isRunning ? { isBusy: stop.isBusy, run: () => stop.run(store.cancelRun) } : undefined}
        />
      </label>
      {(sendError || stop.error) && <Notice tone="danger">{sendError || stop.error}</Notice>}
      <Suspense>
        {isDialogOpen && (
          <SettingsDialog
            settings={settings}
            onClose={() => setDialogOpen(false)}
            onChange={changeSettings}
          />
        )}
      </Suspense>
    </div>
  );
}
