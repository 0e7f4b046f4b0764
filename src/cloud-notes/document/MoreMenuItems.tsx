/*
 * Fills the "more" menu of a wide screen with the commands for the open note. Some entries run a
 * store action or a command, others set the flag of a panel that is mounted elsewhere. The shared
 * item closes this menu first and then runs the action, so an entry that opens the links popover
 * leaves just that one open.
 */
import type { CloudNote } from "common/cloud-notes";
import {
  BookOpen,
  BrainCircuit,
  Code,
  Download,
  History,
  LayoutTemplate,
  Link2,
  Paperclip,
  Star,
  Trash2,
} from "lucide-react";
import { useNavigate } from "react-router";
import { MenuSeparator } from "@/core/ui";
import { knowledgePath } from "../knowledge/KnowledgeHandoffCard";
import { useCloudNotes } from "../state/CloudNotesProvider";
import { CloudNoteMenuItem as Item } from "./CloudNoteMenuItem";
import { useNoteCommands } from "./useNoteCommands";

interface MoreMenuItemsProps {
  note: CloudNote;
  /**
   * This count and the one below are passed as `detail`, where 0 shows no number.
   */
  linkCount: number;
  attachmentCount: number;
}

export function MoreMenuItems({ note, linkCount, attachmentCount }: MoreMenuItemsProps) {
  const { store, isPreview, isSource, isCollecting, isDownloading, ...commands } = useNoteCommands();
  // Empty as long as the note has no link to the knowledge side; `up_to_date` then tells whether
  // the note has changes to send.
  const link = useCloudNotes((state) => state.knowledgeLink);
  const navigate = useNavigate();
  // Three cases share one entry. Without a link it offers the first hand-over, with an outdated
  // link a sync, and both call `sendNoteToKnowledge`. With a current link nothing is sent and the
  // entry only navigates. It carries no `disabled`, so spreading it leaves the one set by
  // `isCollecting` in force.
  const knowledge = link?.up_to_date
    ? { label: "打开知识整理", action: () => navigate(knowledgePath(link)) }
    : { label: link ? "同步知识整理" : "送入知识整理", action: store.sendNoteToKnowledge };
  return (
    <>
      <p className="px-2 py-1 text-faint text-xs">阅读与整理</p>
      <Item icon={History} label="历史版本" action={store.openVersionHistory} />
      <Item icon={BookOpen} label={isPreview ? "继续编辑" : "阅读预览"} action={commands.togglePreview} />
      <Item
        icon={Download}
        label={isDownloading ? "下载中…" : "下载笔记"}
        disabled={isDownloading}
        action={commands.download}
      />
      <MenuSeparator />
      <Item
        icon={Link2}
        label="链接与关联"
        detail={linkCount}
        action={() => store.setState({ linksMenuOpen: true })}
      />
      <Item
        icon={Paperclip}
        label="附件"
        detail={attachmentCount}
        action={() => store.setState({ attachmentsOpen: true })}
      />
      <Item icon={BrainCircuit} disabled={isCollecting} {...knowledge} />
      <Item icon={LayoutTemplate} label="笔记模板" action={() => store.setState({ templatesOpen: true })} />
      {!isPreview && (
        <Item icon={Code} label={isSource ? "返回富文本" : "Markdown 源码"} action={commands.toggleSource} />
      )}
      <MenuSeparator />
      <Item
        icon={Star}
        label={note.marked ? "取消星标" : "添加星标"}
        action={() => store.toggleCloudNoteMark(note)}
      />
      <Item icon={Trash2} label="移入回收站" danger action={() => store.trashCloudNote(note)} />
    </>
  );
}
