import type { KnowledgeBase } from "common/knowledge-bases";
import { knowledgeBasesApi } from "@/core/api";
import { downloadBlob } from "@/core/format";
import type { Core } from "./core";
import { type BasesState, NO_EDITS, type RulesForm } from "./state";

export function rulesFormOf({ rulesDraft, detail }: Pick<BasesState, "rulesDraft" | "detail">): RulesForm {
  const { name = "", description = "", rules = "" } = rulesDraft ?? detail ?? {};
  return { name, description, rules };
}

export function createBases(core: Core, goTo: (keys: { base: number }) => void) {
  const { get, set } = core;
  const basesWithout = (id: number) => get().bases.filter((base) => base.id !== id);

  return {
    createBase: (name: string, description: string) =>
      core.runPageAction("create", async () => {
        const base = await knowledgeBasesApi.create({ name, description });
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

    changeRules: (change: Partial<RulesForm>) =>
      set({ rulesDraft: { ...rulesFormOf(get()), ...change }, dirty: true }),

    saveRules: () =>
      core.runPageAction("rules", async () => {
        const { detail, rulesDraft } = get();
        if (!detail) return;
        const saved = await knowledgeBasesApi.update(detail.id, {
          ...rulesFormOf(get()),
          expected_revision: detail.revision,
        });
        if (get().baseId === detail.id) set({ detail: saved });
        // What was typed meanwhile stays, unsaved.
        if (rulesDraft && get().rulesDraft === rulesDraft) set(NO_EDITS);
        await core.reload("知识策略已保存");
      }),

    exportBase: () =>
      core.runPageAction("export", async () => {
        const { detail } = get();
        if (detail) downloadBlob(await knowledgeBasesApi.export(detail.id), `${detail.name}-完整备份.json`);
      }),
  };
}
