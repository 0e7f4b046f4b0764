/*
 * Creates, deletes and exports knowledge bases. Each operation runs through runPageAction, so it
 * is dropped while another one is busy, and a failure ends in a message. Creating and deleting
 * adjust the list in the state once the server has answered, without loading it again.
 */
import type { KnowledgeBase } from "common/knowledge-bases";
import { knowledgeBasesApi } from "@/core/api";
import { downloadBlob } from "@/core/format";
import type { Core } from "./core";

export function createBases(core: Core, goTo: (keys: { base: number }) => void) {
  const { get, set } = core;
  const basesWithout = (id: number) => get().bases.filter((base) => base.id !== id);

  return {
    createBase: (create: () => Promise<KnowledgeBase>) =>
      core.runPageAction("create", async () => {
        const base = await create();
        // Takes out an entry with the same id first, so that the base cannot be listed twice.
        set({ dialog: undefined, bases: [base, ...basesWithout(base.id)] });
        goTo({ base: base.id });
        core.toast.success("知识库已创建");
      }),

    /** Only the home screen offers it, where no base is selected. */
    async deleteBase({ id, name }: KnowledgeBase) {
      if (!core.confirm(`确定永久删除“${name}”及库内知识吗？全局知识整理中的原始资料会保留。`)) return;
      await core.runPageAction("delete", async () => {
        await knowledgeBasesApi.remove(id);
        set({ bases: basesWithout(id) });
        core.toast.success("知识库已删除，整理资料保留");
      });
    },

    exportBase: () =>
      core.runPageAction("export", async () => {
        // Without a loaded detail there is nothing to export, and the action ends silently.
        const { detail } = get();
        if (detail) downloadBlob(await knowledgeBasesApi.export(detail.id), `${detail.name}-完整备份.json`);
      }),
  };
}
