/*
 * Renders the search field, the unread toggle and the filter popover above a mail list. Text and
 * toggle go through `useListSearch`; the caller supplies the content of the popover and any
 * further actions. The toolbar is built once and placed either in the frame's slot or right where
 * the component stands, and its classes adapt to being inside `#mail-list` or not.
 */
import { ListFilter, Search, X } from "lucide-react";
import { type ReactNode, use, useRef } from "react";
import { createPortal } from "react-dom";
import { Button, IconButton } from "../../core/kit/Button";
import { Popover, PopoverContent, PopoverTrigger } from "../../core/kit/popover";
import { MailToolbarSlotContext } from "../../frame/toolbar-slot";
import { useListSearch } from "./useListSearch";

interface MailListToolbarProps {
  title: string;
  /** What the filter button opens. */
  filters: ReactNode;
  /**
   * Placed at the end of the toolbar, after the filter button.
   */
  actions?: ReactNode;
}

export function MailListToolbar({ title, filters, actions }: MailListToolbarProps) {
  const slot = use(MailToolbarSlotContext);
  // While an input method is composing, as with pinyin, each change is passed on with a flag, so
  // the hook can tell half-typed text from finished text. The end of the composition passes the
  // text once more without the flag; dropping that call would leave the last word marked as
  // unfinished.
  const { search, setSearch, unread, toggleUnread } = useListSearch();
  const field = useRef<HTMLInputElement>(null);
  const toolbar = (
    <search
      aria-label={title}
      className="flex min-w-0 items-center gap-1 in-[#mail-list]:p-2 not-in-[#mail-list]:flex-1"
    >
      <label className="kit-field flex min-w-0 max-w-md flex-1 items-center gap-1.5 pr-0">
        <Search className="size-4 shrink-0 text-faint max-sm:hidden" />
        <input
          ref={field}
          aria-label="搜索邮件"
          placeholder="搜索发件人、主题或内容"
          maxLength={4000}
          value={search}
          onChange={({ target, nativeEvent }) =>
            setSearch(target.value, (nativeEvent as InputEvent).isComposing)
          }
          onCompositionEnd={({ currentTarget }) => setSearch(currentTarget.value)}
          className="h-full min-w-0 flex-1 text-ellipsis outline-none"
        />
        {search && (
          <IconButton
            label="清空搜索"
            className="size-7"
            onClick={() => {
              setSearch("");
              // The button goes away, and with it the focus would.
              field.current?.focus();
            }}
          >
            <X />
          </IconButton>
        )}
      </label>
      <Button
        variant="ghost"
        size="xs"
        title="仅未读"
        aria-pressed={unread}
        // On a phone its room is needed for what is being typed.
        className="px-2 [label:focus-within:has(input:not(:placeholder-shown))+&]:max-sm:hidden"
        onClick={toggleUnread}
      >
        仅未读
      </Button>
      <Popover>
        <PopoverTrigger asChild>
          <IconButton label="更多筛选" title="分类与高级搜索">
            <ListFilter />
          </IconButton>
        </PopoverTrigger>
        <PopoverContent
          align="end"
          aria-label="更多筛选"
          className="flex w-auto max-w-[calc(100vw-24px)] flex-col gap-2 p-3 text-sm"
          // On its first button, a blank would begin a new mail.
          onOpenAutoFocus={(event) => {
            // Cancels the default move to the first focusable element. The next line then has to
            // move the focus itself, or it would stay outside the popover.
            event.preventDefault();
            (event.target as HTMLElement).focus();
          }}
        >
          {filters}
        </PopoverContent>
      </Popover>
      {actions}
    </search>
  );
  // Without a slot in the context the toolbar renders in place. Through the portal it still
  // belongs to this component in React, so state, context and events work the same.
  return slot ? createPortal(toolbar, slot) : toolbar;
}
