import { useState } from "react";
import { classes } from "@/core/ui";
import { DetailLinks } from "./DetailLinks";
import { NoteVersions } from "./NoteVersions";

const TABS = { links: "链接与相关", versions: "历史版本" };
type Tab = keyof typeof TABS;

export function DetailTabs({ noteId }: { noteId: number }) {
  const [shown, setShown] = useState<Tab>("links");
  return (
    <>
      <div role="tablist" aria-label="笔记补充信息" className="mt-6 flex gap-5 border-line border-b">
        {(Object.keys(TABS) as Tab[]).map((tab) => (
          <button
            key={tab}
            type="button"
            role="tab"
            id={`note-${tab}-tab`}
            aria-selected={tab === shown}
            aria-controls="note-tab-panel"
            onClick={() => setShown(tab)}
            className={classes(
              "-mb-px h-9 border-b-2 text-sm transition-colors max-md:h-11",
              tab === shown
                ? "border-accent font-medium text-ink"
                : "border-transparent text-muted hover:text-ink",
            )}
          >
            {TABS[tab]}
          </button>
        ))}
      </div>
      <div role="tabpanel" id="note-tab-panel" aria-labelledby={`note-${shown}-tab`}>
        {shown === "links" ? <DetailLinks noteId={noteId} /> : <NoteVersions />}
      </div>
    </>
  );
}
