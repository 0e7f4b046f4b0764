import type { CloudNoteTargetType } from "common/cloud-notes";
import { Plus } from "lucide-react";
import { useState } from "react";
import { api, fresh } from "@/core/api";
import { useLoad } from "@/core/async";
import { LoadingState, MobileSheet, SearchInput, Tabs } from "@/core/ui";
import { LinkMark } from "./LinkMark";
import { itemsOf, keyOf } from "./link-items";
import type { NoteLinks } from "./useNoteLinks";

const NAMES = { todo: "待办", event: "日程" };
const TABS = (["todo", "event"] as const).map((value) => ({ value, label: NAMES[value] }));

export function CloudNoteLinkDialog({ links, close }: { links: NoteLinks; close(): void }) {
  const [tab, setTab] = useState<CloudNoteTargetType>("todo");
  const [text, setText] = useState("");
  const search = text.trim();
  const { data, isLoading } = useLoad(search, () => fresh(() => api.cloudNotes.linkOptions(search)), {
    pauseMs: 180,
  });
  const linked = new Set(links.items.map(keyOf));
  const candidates = itemsOf(data).filter((item) => item.type === tab && !linked.has(keyOf(item)));

  return (
    <MobileSheet title="关联事项" onClose={close} priority={70} bottomSheet desktopDialog focusInput>
      <Tabs look="bar" tabs={TABS} value={tab} onChange={setTab} panelClassName="mt-3 flex flex-col gap-2">
        <SearchInput label={`搜索${NAMES[tab]}`} value={text} onChange={setText} />
        <div className="h-[min(20rem,42dvh)] overflow-y-auto">
          {isLoading && <LoadingState />}
          {!isLoading && candidates.length === 0 && (
            <p className="py-12 text-center text-faint text-sm">没有可关联的{NAMES[tab]}</p>
          )}
          {candidates.map((item) => (
            <button
              key={item.id}
              type="button"
              onClick={() => links.add(item)}
              className="flex w-full items-center gap-3 rounded-md px-2 py-1.5 text-left hover:bg-hover active:bg-pressed"
            >
              <LinkMark item={item} />
              <span className="min-w-0 flex-1">
                <span className="block truncate">{item.title}</span>
                <span className="block text-faint text-xs">{item.when ?? "无截止日期"}</span>
              </span>
              <Plus size={16} className="shrink-0 text-faint" />
            </button>
          ))}
        </div>
      </Tabs>
    </MobileSheet>
  );
}
