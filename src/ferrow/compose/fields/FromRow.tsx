import type { EmailAlias } from "common/webmail";
import { ChevronDown } from "lucide-react";
import { type KeyboardEvent, useEffect, useId, useRef } from "react";
import { isComposing } from "@/core/ui/composition";
import { useSettings } from "../../core/data/settings";
import { Select } from "../../core/kit/controls";
import { aliasLabel, preferredAlias } from "../rules/outgoing";
import { useComposer, useComposerState } from "../state/context";
import { type Sender, useSenders } from "../useEmailAliases";

interface FromRowProps {
  connectionId: string | undefined;
  /** Of that mailbox. */
  aliases: EmailAlias[];
  isGiven: boolean;
  /** Where another mailbox may be chosen. An answer leaves from the one that got the mail. */
  onMailbox?(connectionId: string): void;
  focusText(): void;
}

/**
 * Shown once one can send from more than one address, whichever mailbox they belong to. Unless the host has chosen the
 * sender, it also keeps one of the aliases chosen.
 */
export function FromRow({ connectionId, aliases, isGiven, onMailbox, focusText }: FromRowProps) {
  const { store, edit } = useComposer();
  const fromEmail = useComposerState((state) => state.fromEmail);
  const preferred = preferredAlias(aliases, useSettings().data?.settings.defaultEmailAlias);
  const senders = useSenders();
  const choices = senders.filter((sender) => onMailbox || sender.connectionId === connectionId);
  const chosen = choices.find((sender) => sender.connectionId === connectionId && sender.email === fromEmail);
  const isKnown = aliases.some(({ email }) => email === fromEmail);
  const id = useId();
  const wasPressed = useRef(false);

  useEffect(() => {
    if (!isGiven && !isKnown && preferred) store.setState({ fromEmail: preferred });
  }, [store, isGiven, isKnown, preferred]);

  const labelOf = (sender: Sender) => {
    const isOneOfSeveral = senders.filter((other) => other.connectionId === sender.connectionId).length > 1;
    return aliasLabel(sender) + (sender.primary && isOneOfSeveral ? " · Primary" : "");
  };

  function choose(address: string) {
    const sender = choices.find(({ email }) => email === address);
    if (!sender) return;
    onMailbox?.(sender.connectionId);
    edit({ fromEmail: sender.email });
  }

  /** Once the list was pressed, a letter would choose again, and the first blank after Tab remove a recipient. */
  function goOnInText(event: KeyboardEvent) {
    const isTab = event.key === "Tab" && !event.shiftKey;
    const isTyped = isComposing(event) || /^\S$/u.test(event.key);
    if (!wasPressed.current || !(isTab || isTyped) || event.ctrlKey || event.altKey || event.metaKey) return;
    // What is typed lands where the focus is by then. While the AI writes, the text takes none, and Tab goes its way.
    focusText();
    if (isTab && !event.currentTarget.contains(document.activeElement)) event.preventDefault();
  }

  if (senders.length < 2) return null;
  return (
    <div className="composer-row order-1">
      <label htmlFor={id} className="composer-row-label">
        From:
      </label>
      {/* A phone zooms in on a list with smaller letters, so the list lies unseen over the choice. */}
      <span className="relative flex h-10 min-w-0 flex-1 items-center gap-1 rounded-md has-focus-visible:outline-2 has-focus-visible:outline-accent/40 max-md:h-11">
        <span aria-hidden className="truncate">
          {chosen ? labelOf(chosen) : "Select an email address"}
        </span>
        <ChevronDown aria-hidden className="size-3.5 shrink-0 text-faint" />
        <Select
          id={id}
          value={chosen?.email ?? ""}
          className="absolute inset-0 h-full! opacity-0"
          onChange={({ target }) => choose(target.value)}
          onMouseDown={() => {
            wasPressed.current = true;
          }}
          onBlur={({ currentTarget, relatedTarget }) => {
            // The list that opens takes the focus, too: on one of its choices, or out of the page.
            if (!currentTarget.contains(relatedTarget ?? document.activeElement)) wasPressed.current = false;
          }}
          onKeyDown={goOnInText}
        >
          <option value="" disabled hidden />
          {choices.map((sender) => (
            <option key={sender.email} value={sender.email}>
              {labelOf(sender)}
            </option>
          ))}
        </Select>
      </span>
    </div>
  );
}
