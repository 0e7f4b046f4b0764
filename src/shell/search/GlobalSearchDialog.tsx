import { Search, X } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { useAuth } from "@/core/session";
import { IconButton, isComposing, useBackDismiss, useModalFocus } from "@/core/ui";
import { keepRecentSearch } from "./recent-searches";
import type { GlobalSearchResult } from "./results";
import { SearchFilters } from "./SearchFilters";
import { SearchOutcome } from "./SearchOutcome";
import { createGlobalSearch, shownResults } from "./search-state";

const RESULTS_ID = "global-search-results";
const resultId = (index: number) => `global-search-result-${index}`;

/** One field over everything that the user keeps here. */
export function GlobalSearchDialog({ onClose }: { onClose(): void }) {
  const userId = useAuth().user?.id;
  const navigate = useNavigate();
  const [search] = useState(createGlobalSearch);
  const state = useStore(search);
  const shown = shownResults(state);
  const panel = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  // Opened over a sheet it is the topmost layer, and the first to close.
  const [priority] = useState(() => (document.querySelector("[data-modal]") ? 110 : 80));
  useBackDismiss(true, onClose, priority);
  useModalFocus(panel);
  useEffect(() => search.cancel, [search]);

  function open(result: GlobalSearchResult | undefined) {
    if (!result) return;
    if (state.query) keepRecentSearch(userId, state.query);
    navigate(result.path);
    onClose();
  }

  function ask(query: string) {
    search.type(query);
    field.current?.focus();
  }

  function onKeyDown(event: KeyboardEvent) {
    if (isComposing(event)) return;
    const step = ({ ArrowDown: 1, ArrowUp: -1 } as const)[event.key];
    if (step && shown.length > 0) {
      event.preventDefault();
      search.move(step);
    }
    if (event.key !== "Enter") return;
    // The focus returns to the button that opened the dialog, which would take the same key.
    event.preventDefault();
    open(shown[state.selected]);
  }

  return createPortal(
    <div className="fixed inset-x-0 top-[var(--mobile-viewport-top,0px)] z-[10000] flex h-[var(--mobile-viewport-height,100dvh)] flex-col items-center px-4 max-md:px-2">
      <button
        type="button"
        tabIndex={-1}
        aria-hidden
        aria-label="关闭全局搜索"
        onClick={onClose}
        className="absolute inset-0 cursor-default bg-backdrop backdrop-blur-[2px] transition-opacity starting:opacity-0"
      />
      <div
        ref={panel}
        data-modal
        role="dialog"
        aria-modal
        aria-label="全局搜索"
        className="starting:-translate-y-1 relative mt-[calc(var(--mobile-viewport-height,100dvh)*0.1)] flex w-full max-w-[42rem] flex-col overflow-hidden rounded-xl border border-line bg-raised shadow-floating transition ease-out starting:opacity-0"
      >
        <div className="flex h-13 shrink-0 items-center gap-3 border-line border-b pr-2 pl-4">
          <Search size={18} className="shrink-0 text-faint" />
          <input
            ref={field}
            // biome-ignore lint/a11y/noAutofocus: the dialog is opened to type into it
            autoFocus
            type="text"
            role="combobox"
            aria-label="搜索软件中的内容"
            aria-expanded={shown.length > 0}
            aria-controls={RESULTS_ID}
            aria-activedescendant={shown.length > 0 ? resultId(state.selected) : undefined}
            autoComplete="off"
            enterKeyHint="go"
            placeholder="搜索随手记、云笔记、邮件、阅读和待办…"
            value={state.text}
            onChange={({ target, nativeEvent }) =>
              search.type(target.value, (nativeEvent as InputEvent).isComposing)
            }
            onCompositionEnd={({ currentTarget }) => search.type(currentTarget.value)}
            onKeyDown={onKeyDown}
            className="h-full min-w-0 flex-1 text-ellipsis bg-transparent text-[16px] outline-none max-md:placeholder:text-sm"
          />
          <IconButton label="关闭" onClick={onClose}>
            <X size={16} />
          </IconButton>
        </div>
        <SearchFilters search={search} />
        <SearchOutcome
          search={search}
          userId={userId}
          listId={RESULTS_ID}
          resultId={resultId}
          onAsk={ask}
          onOpen={open}
        />
        <footer className="border-line border-t px-4 py-2 text-faint text-xs max-md:hidden">
          ↑↓ 选择 · Enter 打开 · Esc 关闭
        </footer>
      </div>
    </div>,
    document.body,
  );
}
