import { type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { CloudRichEditor } from "@/core/editor";
import { openNoteText } from "@/core/markdown/source/open-note-text";
import { classes, useToast } from "@/core/ui";
import { useDraft, useOpenTask } from "../panel/OpenTaskContext";

/** The share of the panel that a long description leaves to what stands below it. */
const ROOM_BELOW = 0.4;

/** Keeps the end of the description in view while the rest scrolls past below it. */
function usePinning(description: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const element = description.current;
    const scroller = element?.parentElement;
    if (!element || !scroller) return;
    const observer = new ResizeObserver(() => {
      const overhang = element.offsetHeight - scroller.clientHeight * (1 - ROOM_BELOW);
      element.style.top = `${-Math.max(0, Math.round(overhang))}px`;
    });
    observer.observe(element);
    observer.observe(scroller);
    return () => observer.disconnect();
  }, [description]);
}

export function Description({ isPinned }: { isPinned: boolean }) {
  const { task, isReadOnly } = useOpenTask();
  const { draft, key } = task;
  const markdown = useDraft(({ form }) => form.description);
  const isNews = useDraft((state) => state.isNews);
  /** The text that the editor holds, also when news has come in the middle of a composition. */
  const held = useRef(markdown);
  useEffect(() => {
    held.current = markdown;
  });
  const section = useRef<HTMLElement>(null);
  usePinning(section);
  const toast = useToast();

  return (
    <section
      ref={section}
      aria-label="任务详情正文"
      className={classes("flex grow flex-col border-line border-b bg-page", isPinned && "sticky z-10")}
    >
      {isReadOnly ? (
        <div
          className="note-document min-h-56 py-2 [&_input]:pointer-events-none"
          // biome-ignore lint/security/noDangerouslySetInnerHtml: everything that the text holds was escaped
          dangerouslySetInnerHTML={{ __html: openNoteText(markdown).html }}
        />
      ) : (
        <CloudRichEditor
          label="任务描述"
          noteId={-key}
          value={markdown}
          isNews={isNews}
          htmlValue={task.descriptionHtml()}
          onChange={task.describe}
          onOverruled={() => draft.edit({ description: held.current }, { description: held.current })}
          onBlur={() => draft.flush()}
          // With a text it reports a change, which the draft gathers with the next ones.
          onSave={(change) => {
            if (change === undefined) draft.flush({ evenUnchanged: true });
          }}
          onFileRefused={() => toast.info("详情里不能上传图片或文件，请使用「添加附件」")}
          compactToolbar
          toolbarPosition="bottom"
          minHeightClass="min-h-56"
          enableBlockDragging={false}
          lineSpacing="standard"
        />
      )}
    </section>
  );
}
