import { LoaderCircle, SendHorizontal, X } from "lucide-react";
import { type KeyboardEvent, type RefObject, type SubmitEvent, useEffect, useRef } from "react";
import { classes } from "@/core/ui/classes";
import { isComposing } from "@/core/ui/composition";
import { useIsMobile } from "@/core/ui/viewport";
import { useAddressKey } from "../../../core/address";
import { useDefaultConnection } from "../../../core/data/connections";
import { useUnsaved } from "../../../core/data/unsaved";
import { Button, IconButton } from "../../../core/kit/Button";
import { Input } from "../../../core/kit/controls";
import { ScrollArea } from "../../../core/kit/display";
import { usePhoneBack } from "../../../core/PhoneBack";
import { ProposedChangeCard } from "./ProposedChangeCard";
import { useAssistantPanel } from "./useAssistantPanel";
import { type Topic, useConversation } from "./useConversation";

const showEntry = (entry: HTMLElement | null) => void entry?.scrollIntoView({ block: "nearest" });

function Conversation({ field, ...topic }: Topic & { field: RefObject<HTMLInputElement | null> }) {
  const { open, setOpen } = useAssistantPanel();
  const { conversation, isPending, error, ask } = useConversation(topic);
  const [{ input } = { input: "" }, setUnsaved] = useUnsaved<{ input: string }>(
    `question:${topic.threadId ?? ""}`,
  );
  const canAsk = input.trim() !== "" && !isPending;
  if (!open && conversation.length === 0) return null;

  function submit(event: SubmitEvent) {
    event.preventDefault();
    if (!canAsk) return;
    ask(input.trim());
    setUnsaved(undefined);
  }

  /** Before the key can close the thread, and with it the conversation. */
  function closeOnEscape(event: KeyboardEvent) {
    if (event.key !== "Escape" || isComposing(event)) return;
    event.preventDefault();
    setOpen(false);
  }

  return (
    <aside
      aria-label="邮箱 AI 助手"
      onKeyDown={closeOnEscape}
      // Its cards must still know that they were confirmed when it opens again.
      hidden={!open}
      className="fixed inset-y-0 right-0 z-30 flex w-95 max-w-full flex-col border-line border-l bg-panel shadow-floating"
    >
      <header className="flex h-12 shrink-0 items-center justify-between pr-2 pl-4">
        <h2 className="font-semibold">邮箱 AI 助手</h2>
        <IconButton label="关闭 AI 助手" onClick={() => setOpen(false)}>
          <X />
        </IconButton>
      </header>
      <p className="border-line border-b px-4 pb-3 text-muted text-sm">
        可总结当前会话、解释邮件、拟写回复，或查找相关邮件。
      </p>
      <ScrollArea role="log" className="flex flex-1 flex-col gap-3 p-4">
        {conversation.map(({ role, content, changes }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a conversation only grows at its end
          <div key={index} ref={showEntry} className="flex flex-col gap-2">
            <p
              className={classes(
                "wrap-anywhere max-w-[90%] whitespace-pre-wrap rounded-lg px-3 py-2",
                role === "user" ? "self-end bg-accent-soft" : "self-start border border-line bg-page",
              )}
            >
              {content}
            </p>
            {changes?.map((change, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: an answer never changes
              <ProposedChangeCard key={index} change={change} />
            ))}
          </div>
        ))}
        {error && (
          <p role="alert" ref={showEntry} className="text-danger text-sm">
            {error}
          </p>
        )}
      </ScrollArea>
      <form onSubmit={submit} className="flex items-center gap-2 border-line border-t p-3">
        <Input
          ref={field}
          aria-label="向邮箱 AI 提问"
          placeholder="输入问题…"
          value={input}
          onChange={({ target }) => setUnsaved(target.value ? { input: target.value } : undefined)}
        />
        <Button type="submit" size="icon" aria-label="发送 AI 问题" disabled={!canAsk}>
          {isPending ? <LoaderCircle className="animate-spin" /> : <SendHorizontal />}
        </Button>
      </form>
    </aside>
  );
}

/** Keeps its conversation while it is closed, and begins anew with another thread or mailbox. */
export function MailAssistantPanel() {
  const threadId = useAddressKey("threadId");
  const connectionId = useDefaultConnection().data?.id;
  const { open, setOpen } = useAssistantPanel();
  const isMobile = useIsMobile();
  usePhoneBack(open, () => setOpen(false));
  const field = useRef<HTMLInputElement>(null);
  // Not with every new conversation: the keys may be walking the list beside it. A phone would bring up its keyboard.
  useEffect(() => {
    if (open && !isMobile) field.current?.focus();
  }, [open, isMobile]);
  return (
    <Conversation
      key={`${connectionId}/${threadId}`}
      threadId={threadId}
      connectionId={connectionId}
      field={field}
    />
  );
}
