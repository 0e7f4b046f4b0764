/*
 * Lists the cloud notes linked to one event and lets the user open one or create another. Both
 * routes go through `open`, which asks the editor for leave, gets hold of a note and then
 * navigates to it by id. They share one busy state and one failure message.
 */
import type { CalendarEvent } from "common/tasks";
import { Plus } from "lucide-react";
import { useNavigate } from "react-router";
import { api } from "@/core/api";
import { useAction, useLoad } from "@/core/async";
import { Button } from "@/core/ui";

/** `beforeLeaving` says whether the editor may be left for a note. */
export function LinkedCloudNotes({
  event,
  beforeLeaving,
}: {
  event: CalendarEvent;
  beforeLeaving(): Promise<boolean>;
}) {
  const navigate = useNavigate();
  // Loaded under the event's id. Until there is data the list is empty, so the section can render
  // at once.
  const { data: notes = [] } = useLoad(event.id, () => api.cloudNotes.linkedNotes("event", event.id));
  const { run, isBusy } = useAction("创建关联云笔记失败");
  // Takes a function rather than a note, so that nothing is created before the editor has agreed
  // to be left.
  const open = (find: () => Promise<{ id: number }>) =>
    run(async () => {
      // The order matters: with `find` first, a refusal would leave behind a new note nobody asked
      // for.
      if (await beforeLeaving()) navigate(`/cloud-notes?note=${(await find()).id}`);
    });
  // A description of nothing but spaces trims to an empty text, and `||` then falls back to the
  // line naming the event.
  const createLinkedCloudNote = () =>
    api.cloudNotes.createLinked({
      type: "event",
      target_id: event.id,
      title: `${event.title} · 云笔记`,
      content: event.description?.trim() || `关联日程：${event.title}`,
    });

  return (
    <section aria-label="关联云笔记" className="flex flex-col gap-1.5 rounded-lg bg-panel px-3 pt-1.5 pb-3">
      <div className="flex items-center justify-between">
        <h3 className="font-medium text-muted text-sm">关联云笔记</h3>
        <Button
          kind="quiet"
          size="sm"
          className="-mr-2"
          icon={<Plus size={14} />}
          busy={isBusy}
          onClick={() => open(createLinkedCloudNote)}
        >
          新建
        </Button>
      </div>
      {notes.length === 0 && <p className="text-faint text-sm">添加云笔记后，会以卡片形式保存在这里。</p>}
      {notes.map((note) => (
        <button
          key={note.id}
          type="button"
          className="rounded-md border border-line bg-raised px-3 py-2 text-left text-sm transition-colors hover:bg-hover"
          onClick={() => open(async () => note)}
        >
          <span className="block truncate font-medium">{note.title || "无标题"}</span>
          <span className="wrap-anywhere line-clamp-2 text-muted">{note.content.trim()}</span>
        </button>
      ))}
    </section>
  );
}
