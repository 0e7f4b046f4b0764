/*
 * Shows the commands for the open note in a bottom sheet on a phone. Each entry goes through the
 * shared menu item, which clears the sheet's flag before it runs the action, so the actions here
 * need not close the sheet. State and toggles come from `useNoteCommands`, while marking and
 * trashing act on the note passed in.
 */
import type { CloudNote } from "common/cloud-notes";
import { BookOpen, BrainCircuit, Code, Download, History, ListTree, Star, Trash2 } from "lucide-react";
import { MobileSheet } from "@/core/ui";
import { CloudNoteMenuItem as Item } from "./CloudNoteMenuItem";
import { useNoteCommands } from "./useNoteCommands";

export function CloudNoteMobileActions({ note }: { note: CloudNote }) {
  // The flags mostly choose labels, which name what a tap leads to: in source mode the entry reads
  // "富文本". While previewing, the source entry is left out.
  const { store, isPreview, isSource, isCollecting, isDownloading, ...commands } = useNoteCommands();
  return (
    <MobileSheet
      bottomSheet
      title="笔记操作"
      priority={70}
      onClose={() => store.setState({ mobileActionsOpen: false })}
    >
      <div role="menu" aria-label="笔记操作">
        <Item icon={ListTree} label="目录" action={() => store.setState({ outlineOpen: true })} />
        <Item icon={BookOpen} label={isPreview ? "继续编辑" : "预览"} action={commands.togglePreview} />
        {!isPreview && (
          <Item icon={Code} label={isSource ? "富文本" : "Markdown"} action={commands.toggleSource} />
        )}
        <Item
          icon={BrainCircuit}
          label={isCollecting ? "提交中…" : "知识整理"}
          action={store.sendNoteToKnowledge}
        />
        <Item icon={History} label="历史版本" action={store.openVersionHistory} />
        <Item
          icon={Download}
          label={isDownloading ? "下载中…" : "下载笔记"}
          disabled={isDownloading}
          action={commands.download}
        />
        <Item
          icon={Star}
          label={note.marked ? "取消标记" : "标记"}
          action={() => store.toggleCloudNoteMark(note)}
        />
        <Item icon={Trash2} label="移到回收站" danger action={() => store.trashCloudNote(note)} />
      </div>
    </MobileSheet>
  );
}
