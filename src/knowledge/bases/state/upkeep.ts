import type { MaintenanceReminder } from "common/knowledge-bases";
import { knowledgeBasesApi, knowledgePreparationApi } from "@/core/api";
import { reworkAddress } from "../rules/addresses";
import type { Core } from "./core";

export const createChapters = ({ get, set, runPageAction, reload, toast }: Core) => ({
  createDirectory: (name: string, chapterZero: boolean) =>
    runPageAction("directory", async () => {
      const { path } = await knowledgeBasesApi.createDirectory(get().baseId, name, chapterZero);
      set({ dialog: undefined });
      await reload();
      set({ scope: path });
      toast.success("目录已创建");
    }),

  reorderDirectories: (parent: string, orderedIds: number[]) =>
    runPageAction("reorder", async () => {
      await knowledgeBasesApi.reorderDirectories(get().baseId, parent, orderedIds);
      await reload("目录顺序已保存");
    }),

  setChapterStart: (start: number) =>
    runPageAction("chapter-start", async () => {
      await knowledgeBasesApi.setChapterStart(get().baseId, start);
      await reload();
    }),
});

export const createReminders = ({ get, runPageAction, reload, confirm, mayLeave, navigate }: Core) => ({
  restoreSource: ({ source_id, source_scope }: MaintenanceReminder) =>
    runPageAction("restore-source", async () => {
      await (source_scope === "global" ? knowledgePreparationApi : knowledgeBasesApi).trashSource(
        source_id,
        true,
      );
      await reload("来源已恢复");
    }),

  async verifyCitation({
    page_id,
    source_id,
    page_revision,
    current_revision,
    source_scope,
  }: MaintenanceReminder) {
    if (!confirm("已核对来源新版本，确认当前知识仍然有效？正文将保留，并记录本次复核。")) return;
    await runPageAction("verify", async () => {
      await knowledgeBasesApi.verifyCitation(
        page_id,
        source_id,
        page_revision,
        current_revision,
        source_scope,
      );
      await reload("已记录来源复核");
    });
  },

  handOverToPreparation(reminder: MaintenanceReminder) {
    if (mayLeave()) navigate(reworkAddress(reminder, get().baseId));
  },
});
