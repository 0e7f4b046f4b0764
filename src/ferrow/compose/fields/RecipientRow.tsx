/*
 * Edits one of the mail's recipient lists as chips followed by a text input. The finished
 * addresses and the half-typed text both live in the composer's store; only the folding is local
 * state. Text turns into addresses through addTyped on a key or on leaving the field, through
 * onPaste, or through goOnFrom with what takeEarlyText hands over. Focus in the input unfolds the
 * row, and the first release of a key or button after the focus has left folds it again.
 */
import { cutText } from "common/text";
import { X } from "lucide-react";
import {
  type ClipboardEvent,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { toast } from "sonner";
import { isComposing } from "@/core/ui/composition";
import { takeEarlyText } from "../early-text";
import {
  chipName,
  isValidRecipient,
  type RecipientField,
  sortPasted,
  typedRecipients,
} from "../rules/recipients";
import { useComposer, useComposerState } from "../state/context";

const LABELS = { to: "To", cc: "Cc", bcc: "Bcc" };
/**
 * A folded row with five addresses shows three chips and "+2 more".
 */
const COLLAPSED_CHIPS = 3;
/** A whole article may be pasted here by mistake. */
const LONGEST_COMPLAINT = 200;

/**
 * The title keeps the full recipient where the name is shorter or cut off. Spreading the name
 * splits it by code points, so a first sign made of a surrogate pair stays whole.
 */
function Chip({ text, name, onRemove }: { text: string; name: string; onRemove(): void }) {
  return (
    <span title={text} data-recipient className="composer-chip">
      <span
        aria-hidden
        className="flex size-5 shrink-0 items-center justify-center rounded-full bg-accent-soft text-accent text-xs max-md:size-7"
      >
        {[...name][0]?.toUpperCase()}
      </span>
      <span className="truncate">{name}</span>
      <button type="button" aria-label={`Remove ${name}`} onClick={onRemove}>
        <X />
      </button>
    </span>
  );
}

interface RecipientRowProps {
  field: RecipientField;
  displayNames?: ReadonlyMap<string, string>;
  /** A new mail begins with its recipient. */
  takesFocus?: boolean;
  /** Buttons at the row's end. */
  children?: ReactNode;
}

export function RecipientRow({ field, displayNames, takesFocus, children }: RecipientRowProps) {
  const { store, edit, setRecipients } = useComposer();
  const addresses = useComposerState((state) => state[field]);
  const typed = useComposerState((state) => state.typed[field]);
  // Reads the texts from the store at the time of the call, so that writing this field's text does
  // not put back an older text of the other two.
  const setTyped = (text: string) => edit({ typed: { ...store.getState().typed, [field]: text } });
  const [isExpanded, setExpanded] = useState(false);
  const input = useRef<HTMLInputElement>(null);
  const id = useId();
  const shown = isExpanded ? addresses : addresses.slice(0, COLLAPSED_CHIPS);

  // All or nothing: one invalid part leaves the whole text in the input for correction. Those
  // already in the list are dropped without a word as long as at least one is new. Both complaints
  // share a toast id, so repeated tries replace the message instead of piling up.
  function addTyped() {
    const texts = typedRecipients(typed.trim());
    // The length is checked as well because every() is true for an empty list.
    if (texts.length === 0 || !texts.every(isValidRecipient))
      return toast.error("Please enter a valid email address", { id: "recipient" });
    const added = texts.filter((text) => !addresses.includes(text));
    if (added.length === 0) return toast.error("This email is already in the list", { id: "recipient" });
    setRecipients(field, [...addresses, ...added]);
    setTyped("");
  }

  function onKeyDown(event: KeyboardEvent) {
    if (isComposing(event)) return;
    // Tab adds only in the first field, where it also keeps the focus, so a second Tab moves on.
    // In the others Tab leaves at once, and onBlur adds the text.
    const adds = event.key === "Enter" || event.key === " " || (event.key === "Tab" && field === "to");
    if (adds && typed.trim()) {
      // With the address, Ctrl+Enter sends the mail.
      if (!event.ctrlKey && !event.metaKey) event.preventDefault();
      addTyped();
    } else if (event.key === "Backspace" && !typed && addresses.length > 0) {
      // Only with an empty input, as Backspace otherwise has text to delete.
      setRecipients(field, addresses.slice(0, -1));
    }
  }

  /** A blank ends an address here too. The last one may still be being written. */
  const goOnFrom = useEffectEvent((text: string) => {
    // As an effect event this sees the current addresses and typed text, though the effect that
    // passes it on depends on takesFocus alone.
    input.current?.focus();
    // For "ann bo" the end is 4: "ann " is sorted, and "bo" stays in the input. Without a blank,
    // lastIndexOf gives -1 and the end is 0, so nothing is sorted yet.
    const end = text.lastIndexOf(" ") + 1;
    const { added, invalid } = sortPasted(text.slice(0, end), addresses);
    if (added.length > 0) setRecipients(field, [...addresses, ...added]);
    // What is invalid goes back into the input, between the text already there and the unfinished
    // end. The filter drops empty pieces, which would leave stray blanks.
    if (text) setTyped([typed, ...invalid, text.slice(end)].filter(Boolean).join(" "));
  });
  useLayoutEffect(() => {
    if (takesFocus) takeEarlyText(goOnFrom);
  }, [takesFocus]);

  function onPaste(event: ClipboardEvent) {
    const { added, invalid } = sortPasted(event.clipboardData.getData("text"), addresses);
    // A piece of an address, or one that goes over or behind what is typed.
    if (field !== "to" && (typed || added.length === 0)) return;
    // From here on the browser inserts nothing. In the first field that holds even when no address
    // was valid: the toast then names what was refused.
    event.preventDefault();
    if (added.length > 0) {
      setRecipients(field, [...addresses, ...added]);
      toast.success(added.length === 1 ? "Email address added" : `${added.length} email addresses added`);
    }
    if (invalid.length > 0) {
      const named = cutText(invalid.join(", "), LONGEST_COMPLAINT);
      toast.error(`Invalid email ${invalid.length === 1 ? "address" : "addresses"}: ${named}`);
    }
  }

  function onBlur() {
    // Going to another window, perhaps to look the address up, is not leaving the field.
    if (document.activeElement === input.current) return;
    // Same outcome as Enter, so an invalid text stays in the input with its error. The check for
    // blanks keeps an empty field from complaining each time it is left.
    if (typed.trim()) addTyped();
  }

  // With the key or button released: folded at once, the row would move the buttons beside it from under a press.
  // The click may lead on to another row.
  useEffect(() => {
    if (!isExpanded) return;
    // Sets the state only if the focus is elsewhere, so a click inside the unfolded row does not
    // fold it.
    const fold = () => document.activeElement === input.current || setExpanded(false);
    const releases = ["mouseup", "click", "keyup"];
    for (const type of releases) window.addEventListener(type, fold);
    return () => {
      for (const type of releases) window.removeEventListener(type, fold);
    };
  }, [isExpanded]);

  // Folded, with addresses and nothing typed, the input shrinks to a transparent pixel instead of
  // being removed, so that Tab and a press on the row can still focus it.
  return (
    <div className="composer-row" data-field={field}>
      <label htmlFor={id} className="composer-row-label">
        {LABELS[field]}:
      </label>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches the input itself */}
      <div
        className="flex min-h-10 min-w-0 flex-1 cursor-text flex-wrap items-center gap-1 py-1.5 max-md:min-h-11"
        onMouseDown={(event) => {
          const target = event.target as Element;
          // A press in the input keeps its default, which places the caret and selects text.
          if (target === input.current) return;
          // The row must not fold or unfold under a press on one of its chips' buttons.
          event.preventDefault();
          if (!target.closest("button")) input.current?.focus();
        }}
      >
        {[...new Set(shown)].map((text) => (
          <Chip
            key={text}
            text={text}
            name={chipName(text, displayNames)}
            onRemove={() =>
              setRecipients(
                field,
                addresses.filter((other) => other !== text),
              )
            }
          />
        ))}
        {shown.length < addresses.length && (
          <span className="px-1 text-faint">+{addresses.length - shown.length} more</span>
        )}
        <input
          ref={input}
          id={id}
          value={typed}
          placeholder="Enter email"
          inputMode="email"
          autoComplete="off"
          autoCapitalize="off"
          spellCheck={false}
          className={
            isExpanded || typed || addresses.length === 0
              ? "h-6 w-24 grow bg-transparent outline-none"
              : "size-px opacity-0"
          }
          onChange={({ target }) => setTyped(target.value)}
          onFocus={() => setExpanded(true)}
          onBlur={onBlur}
          onKeyDown={onKeyDown}
          onPaste={onPaste}
        />
      </div>
      <div className="flex h-10 items-center gap-0.5 max-md:h-11">{children}</div>
    </div>
  );
}
