/*
 * Builds the header's tools for linking, attaching, converting to a cloud note and tidying with
 * AI. It hands them back with a ref and a change handler for a file input, which the caller has to
 * render. Upload, conversion and tidying each run through their own `useAction`, whose busy flag
 * disables just that button. Results go into the task's side lists or its draft, not into state
 * kept here.
 */
import type { TodoAttachment } from "common/tasks";
import { Cloud, Link2, type LucideIcon, Paperclip, Sparkles } from "lucide-react";
import { type ChangeEvent, useRef } from "react";
import { useNavigate } from "react-router";
import { api, clearRequestCache } from "@/core/api";
import { useAction } from "@/core/async";
import { useToast } from "@/core/ui";
import { TIDY_INSTRUCTION, withTidied } from "../description/tidied";
import { useDraft, useOpenTask } from "../panel/OpenTaskContext";
import { withFirst } from "../side-lists/side-lists";

export interface TaskTool {
  label: string;
  title: string;
  icon: LucideIcon;
  isBusy?: boolean;
  isDisabled?: boolean;
  run(): void;
}

/** What can be done with a task beside editing it, in the order of the header. */
export function useTaskTools(toggleLinkMenu: () => void) {
  const { task, isReadOnly } = useOpenTask();
  const { draft, lists } = task;
  // A description of nothing but blanks counts as none and disables tidying.
  const hasDescription = useDraft(({ form }) => form.description.trim() !== "");
  const toast = useToast();
  const navigate = useNavigate();
  const { run: runUpload, isBusy: isUploading } = useAction("附件上传失败");
  const { run: runConversion, isBusy: isConverting } = useAction("转为云文档失败");
  const { run: runTidying, isBusy: isTidying } = useAction("AI 整理失败");
  const chooser = useRef<HTMLInputElement>(null);
  // What only waits for the network here has no place yet for anything else.
  const isSynced = task.currentId() > 0;

  async function upload({ target }: ChangeEvent<HTMLInputElement>) {
    // Taken before the input is cleared, because clearing its value empties its files too.
    const file = target.files?.[0];
    // Otherwise the same file could not be chosen again.
    target.value = "";
    if (!file) return;
    await runUpload(async () => {
      const attachment = (await api.todos.uploadAttachment(task.currentId(), file)) as TodoAttachment;
      // Reached only after the upload has succeeded. A failure throws earlier and leaves both the
      // cache and the attachment list as they were.
      clearRequestCache();
      lists.change("attachments", (attachments) => withFirst(attachments, attachment));
      toast.success("附件已上传");
    });
  }

  const convertToNote = () =>
    runConversion(async () => {
      // Read from the draft at the press, so typing that is not saved yet goes into the note as
      // well. The HTML sent along is empty if the editor's last report no longer matches this
      // description.
      const { title, description } = draft.getState().form;
      const note = await api.cloudNotes.createLinked({
        type: "todo",
        target_id: task.currentId(),
        title: title.trim() || "待办详情",
        content: description,
        content_html: task.descriptionHtml(),
        notebook: "我的笔记",
      });
      lists.change("cloudNotes", (notes) => withFirst(notes, note));
      toast.success("已转为云文档并关联");
      navigate(`/cloud-notes?note=${note.id}`);
    });

  const tidy = () =>
    runTidying(async () => {
      const sent = draft.getState().form.description;
      const { text } = await api.ai.rewrite(sent, TIDY_INSTRUCTION);
      // Thrown before the draft is touched, so a blank answer cannot wipe the description.
      if (!text.trim()) throw new Error("AI 整理失败：没有返回内容");
      // Read a second time because the user may have typed while the request ran. `withTidied`
      // gets the answer, the text that was sent and the text as it stands now.
      const before = draft.getState().form.description;
      const tidied = withTidied(text, sent, before);
      draft.edit({ description: tidied });
      // A description has no history, and a model may have left something out.
      toast.success("已用 AI 整理详情", {
        label: "恢复原文",
        // The same call with the roles turned round: `before` is now the text to put in and
        // `tidied` the one to replace. The description is read at the press, so what was typed
        // since then is passed in too.
        onClick: () =>
          draft.edit({ description: withTidied(before, tidied, draft.getState().form.description) }),
      });
    });

  const tools: TaskTool[] = [
    {
      label: "关联内容",
      title: "关联内容",
      icon: Link2,
      isDisabled: !isSynced,
      run: toggleLinkMenu,
    },
    {
      label: "添加附件",
      title: "添加附件",
      icon: Paperclip,
      isBusy: isUploading,
      isDisabled: !isSynced || isReadOnly || isUploading,
      // Only opens the file dialog. The upload starts from the input's change event, which
      // `upload` handles.
      run: () => chooser.current?.click(),
    },
    {
      label: "转为云文档",
      title: "转为云文档长期保存",
      icon: Cloud,
      isBusy: isConverting,
      isDisabled: !isSynced || isConverting,
      run: convertToNote,
    },
    {
      label: "AI 整理任务详情",
      title: "AI 自动整理详情",
      icon: Sparkles,
      isBusy: isTidying,
      isDisabled: !hasDescription || isReadOnly || isTidying,
      run: tidy,
    },
  ];
  return { tools, chooser, upload };
}
