/*
 * Switches between the note's links and its versions; only the chosen view is mounted.
 */
import { useState } from "react";
import { Tabs } from "@/core/ui";
import { DetailLinks } from "./DetailLinks";
import { NoteVersions } from "./NoteVersions";

/**
 * as const keeps the values as literals, so that they fit the type of the shown state.
 */
const TABS = [
  { value: "links", label: "链接与相关" },
  { value: "versions", label: "历史版本" },
] as const;

export function DetailTabs({ noteId }: { noteId: number }) {
  const [shown, setShown] = useState<"links" | "versions">("links");
  return (
    <Tabs label="笔记补充信息" tabs={TABS} value={shown} onChange={setShown} className="mt-6">
      {shown === "links" ? <DetailLinks noteId={noteId} /> : <NoteVersions />}
    </Tabs>
  );
}
