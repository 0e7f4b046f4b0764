/*
 * Lists the notes linked to the open task as rows that lead to the note and can unlink it. The
 * rows come from the task's side lists, which the link menu also changes, so a newly linked note
 * appears here without a reload. Unlinking asks the server first and then takes the note out of
 * the same list, which removes its row.
 */
import { without } from "common/collections";
import { Cloud, NotebookPen, Unlink } from "lucide-react";
import type { ReactNode } from "react";
import { Link } from "react-router";
import { api } from "@/core/api";
import { useAttempt } from "@/core/async";
import { IconButton, useToast } from "@/core/ui";
import { SideRow } from "../fields/SideRow";
import { useOpenTask, useSideList } from "../panel/OpenTaskContext";
import { cloudNoteTitle, quickNoteLine } from "./note-texts";

export function LinkedNotes() {
  const { task } = useOpenTask();
  const quickNotes = useSideList("quickNotes");
  const cloudNotes = useSideList("cloudNotes");
  const toast = useToast();
  const attempt = useAttempt();
  // Has to stand after the hooks, which React needs in the same order on every render.
  if (quickNotes.length + cloudNotes.length === 0) return null;

  // An id alone does not tell the two kinds apart, so `list` picks both the server call and the
  // list to change.
  const unlink = (list: "quickNotes" | "cloudNotes", noteId: number) =>
    attempt("解除关联失败", async () => {
      // `currentId` is a call, not a fixed number, so the id is the one that holds at the time of
      // the press.
      const taskId = task.currentId();
      if (list === "quickNotes") {
        // If this fails, the error skips the change of the list and the row stays.
        await api.todos.removeQuickNote(taskId, noteId);
        task.lists.change("quickNotes", (notes) => without(notes, noteId));
      } else {
        await api.cloudNotes.removeLink(noteId, "todo", taskId);
        task.lists.change("cloudNotes", (notes) => without(notes, noteId));
      }
      toast.success("已解除关联");
    });

  return (
    <ul aria-label="关联笔记" className="flex flex-col gap-1.5">
      {quickNotes.map((note) => (
        <NoteRow
          key={note.id}
          kind="随手记"
          icon={<NotebookPen size={16} />}
          address="/notes"
          onUnlink={() => unlink("quickNotes", note.id)}
        >
          {quickNoteLine(note, 70)}
        </NoteRow>
      ))}
      {cloudNotes.map((note) => (
        <NoteRow
          key={note.id}
          kind="云笔记"
          icon={<Cloud size={16} />}
          address={`/cloud-notes?note=${note.id}`}
          onUnlink={() => unlink("cloudNotes", note.id)}
        >
          {cloudNoteTitle(note)}
        </NoteRow>
      ))}
    </ul>
  );
}

interface NoteRowProps {
  kind: string;
  icon: ReactNode;
  /**
   * A cloud note's address carries its id, while quick notes all lead to the same page.
   */
  address: string;
  onUnlink(): void;
  children: ReactNode;
}

const NoteRow = ({ kind, icon, address, onUnlink, children }: NoteRowProps) => (
  <SideRow
    icon={icon}
    actions={
      <IconButton label="解除关联" onClick={onUnlink}>
        <Unlink size={16} />
      </IconButton>
    }
  >
    <Link to={address} className="flex h-full min-w-0 flex-1 items-center gap-2">
      <span className="shrink-0 text-faint text-xs">{kind}</span>
      <span className="truncate">{children}</span>
    </Link>
  </SideRow>
);
