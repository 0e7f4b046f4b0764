import { useAtomValue } from "jotai";
import { type ReactNode, useEffect, useLayoutEffect, useRef } from "react";
import { useAddressKey } from "../core/address";
import { useDefaultConnection } from "../core/data/connections";
import { useIsAIEnabled } from "../core/data/settings";
import { Contained, deferred } from "../core/deferred";
import { disableScope, enableScope, useHotkeyScope } from "../keys/hotkeys";
import { AssistantToggleButton } from "./AssistantToggleButton";
import { MailReadingLayout } from "./MailReadingLayout";
import { MailAssistantPanel } from "./reader/assistant/MailAssistantPanel";
import { useAssistantPanel } from "./reader/assistant/useAssistantPanel";
import { threadNavigationAtom } from "./thread-navigation";

const ThreadDisplay = deferred(async () => (await import("./reader/ThreadDisplay")).ThreadDisplay);

/** The list comes first; the reader's code follows before anyone has chosen a thread. */
const READER_AFTER_MS = 500;

const Reader = () => (
  <Contained>
    <ThreadDisplay navigation={useAtomValue(threadNavigationAtom)} />
  </Contained>
);

function Assistant() {
  const { open, toggleOpen } = useAssistantPanel();
  const isAIEnabled = useIsAIEnabled();
  const toggle = useRef<HTMLButtonElement>(null);
  // It comes back when the panel closes, and with it the focus.
  useEffect(() => (open ? () => toggle.current?.focus() : undefined), [open]);
  return (
    <>
      <MailAssistantPanel />
      {isAIEnabled && !open && <AssistantToggleButton ref={toggle} onClick={toggleOpen} />}
    </>
  );
}

/** What both mail pages have around their list: the reader, the assistant, and the keys that go to one or the other. */
export function MailWorkspace({ list }: { list: ReactNode }) {
  const mailbox = useDefaultConnection().data;
  const threadId = useAddressKey("threadId");
  useHotkeyScope("thread-display", Boolean(threadId));
  // With every thread anew: after a click on a row, "a" answers the thread and does not archive the row as well.
  useLayoutEffect(() => {
    (threadId ? disableScope : enableScope)("mail-list");
    return () => disableScope("mail-list");
  }, [threadId]);
  useEffect(() => {
    const timer = setTimeout(ThreadDisplay.prefetch, READER_AFTER_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    <>
      <MailReadingLayout list={list} reader={<Reader />} />
      {mailbox && <Assistant />}
    </>
  );
}
