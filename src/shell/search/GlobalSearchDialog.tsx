import { Search, X } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { useAuth } from "@/core/session";
import { IconButton, isComposing, LAYERS, Modal, priorityOnTop, useListBox } from "@/core/ui";
import { keepRecentSearch } from "./recent-searches";
import type { GlobalSearchResult } from "./results";
import { SearchFilters } from "./SearchFilters";
import { SearchOutcome } from "./SearchOutcome";
import { createGlobalSearch, shownResults } from "./search-state";
import { useCanBlur } from "./useCanBlur";

/** One field over everything that the user keeps here. */
export function GlobalSearchDialog({ onClose }: { onClose(): void }) {
  const userId = useAuth().user?.id;
  const navigate = useNavigate();
  const [search] = useState(createGlobalSearch);
  const state = useStore(search);
  const shown = shownResults(state);
  const field = useRef<HTMLInputElement>(null);
  const [priority] = useState(() => priorityOnTop(LAYERS.search));
  const blurs = useCanBlur();
  const list = useListBox({
    id: "global-search-results",
    optionIdPrefix: "global-search-result-",
    count: shown.length,
    isShown: shown.length > 0,
    query: `${state.filter} ${state.query} ${state.loading}`,
    active: state.selected,
    onActivate: search.select,
    onChoose: (index) => open(shown[index]),
  });
  useEffect(() => search.cancel, [search]);

  function open(result: GlobalSearchResult | undefined) {
    if (!result) return;
    if (state.query) keepRecentSearch(userId, state.query);
    navigate(result.path);
    onClose();
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== "Enter" || isComposing(event)) return list.field.onKeyDown(event);
    event.preventDefault();
    search.whenFound(() => {
      const latest = search.getState();
      const found = shownResults(latest);
      open(found[Math.min(latest.selected, found.length - 1)]);
    });
  }

  function ask(query: string) {
    search.type(query);
    field.current?.focus();
  }

  return (
    <Modal
      aria-label="全局搜索"
      layer={LAYERS.search}
      priority={priority}
      onClose={onClose}
      backdrop={{ "aria-label": "关闭全局搜索", className: blurs ? "backdrop-blur-[2px]" : undefined }}
      overlayClassName="flex-col items-center px-4 max-md:px-2"
      className="starting:-translate-y-1 mt-[calc(var(--mobile-viewport-height,100dvh)*0.1)] w-full max-w-[42rem] overflow-hidden rounded-xl border border-line bg-raised shadow-floating transition ease-out starting:opacity-0"
    >
      <div className="flex h-13 shrink-0 items-center gap-3 border-line border-b pr-2 pl-4">
        <Search size={18} className="shrink-0 text-faint" />
        <input
          ref={field}
          // biome-ignore lint/a11y/noAutofocus: the dialog is opened to type into it
          autoFocus
          type="text"
          {...list.field}
          onKeyDown={onKeyDown}
          aria-label="搜索软件中的内容"
          enterKeyHint="go"
          placeholder="搜索随手记、云笔记、邮件、阅读和待办…"
          value={state.text}
          onChange={({ target, nativeEvent }) =>
            search.type(target.value, (nativeEvent as InputEvent).isComposing)
          }
          onCompositionEnd={({ currentTarget }) => search.type(currentTarget.value)}
          className="h-full min-w-0 flex-1 text-ellipsis bg-transparent text-[16px] outline-none max-md:placeholder:text-sm"
        />
        <IconButton label="关闭" onClick={onClose}>
          <X size={16} />
        </IconButton>
      </div>
      <SearchFilters search={search} />
      <SearchOutcome search={search} userId={userId} list={list} onAsk={ask} />
      <footer className="border-line border-t px-4 py-2 text-faint text-xs max-md:hidden">
        ↑↓ 选择 · Enter 打开 · Esc 关闭
      </footer>
    </Modal>
  );
}
