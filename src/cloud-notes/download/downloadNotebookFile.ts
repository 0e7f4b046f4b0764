import { toLocalDateText } from "common/days";
import { api } from "@/core/api";
import { downloadText } from "@/core/format";
import { messageOf } from "@/core/messageOf";
import type { ToastContext } from "@/core/ui";
import { notebookFileName } from "./file-names";

/** `saveFirst` saves the open note if it is in this notebook, and gives false when that fails. */
export async function downloadNotebookFile(
  name: string,
  saveFirst: () => Promise<boolean> | boolean,
  toast: ToastContext,
) {
  try {
    if (!(await saveFirst())) return void toast.error("请先保存当前笔记，再下载笔记本");
    const { content, count } = await api.cloudNotes.downloadNotebook(name);
    if (!count) return void toast.info("这个笔记本还没有笔记");
    downloadText(content, notebookFileName(name, toLocalDateText(new Date())), "text/markdown");
    toast.success(`已下载「${name}」的 ${count} 篇笔记`);
  } catch (error) {
    toast.error(messageOf(error, "下载笔记本失败"));
  }
}
