import type { KnowledgeBaseDetail } from "common/knowledge-bases";
import { knowledgeBasesApi } from "@/core/api";
import { changedFields } from "@/core/keep-known";
import { createKeptForm } from "@/core/saving/createKeptForm";
import type { Core } from "./core";
import { NO_EDITS, type RulesForm } from "./state";

const FIELD_NAMES = { name: "知识库名称", description: "知识库目标", rules: "知识整理策略" };

const formOf = ({ name, description, rules }: RulesForm): RulesForm => ({ name, description, rules });

/** The base's own texts. Their form is open for as long as its view is shown, and begins anew with `NO_EDITS`. */
export function createRules({ store, set, userId, runPageAction, reload }: Core) {
  let kept: ReturnType<typeof keep> | undefined;

  function keep(base: KnowledgeBaseDetail) {
    const form = createKeptForm<KnowledgeBaseDetail, RulesForm>(userId, {
      place: `knowledge-rules:${base.id}`,
      record: base,
      formOf,
      read: () => knowledgeBasesApi.get(base.id),
      fieldNames: FIELD_NAMES,
    });
    function show() {
      const { form: rulesForm, isEdited, changedTwice, refusals } = form.getState();
      set({ rulesForm, dirty: isEdited, changedTwice, refusals });
    }
    const stops = [form.subscribe(show), form.start()];
    return {
      ...form,
      baseId: base.id,
      show,
      stop() {
        for (const stop of stops) stop();
      },
    };
  }

  store.subscribe(({ view, detail, rulesForm }) => {
    const base = view === "rules" ? detail : undefined;
    if (kept && (kept.baseId !== base?.id || !rulesForm)) {
      // Its text is stored by then, or the user has agreed to lose it.
      kept.forgetEdits();
      kept.stop();
      kept = undefined;
    }
    if (!base || kept) return;
    kept = keep(base);
    kept.show();
  });

  return {
    /** Without a word from the user: the text stays for their return. */
    stop: () => kept?.stop(),

    actions: {
      changeRules: (change: Partial<RulesForm>) => kept?.change(change),
      keepOwnRules: (part: string) => kept?.keepOwn(part),
      takeTheirRules: (part: string) => kept?.takeTheirs(part),

      saveRules: () =>
        runPageAction("rules", async () => {
          const saving = kept;
          if (!saving) return;
          let sent = saving.getState().form;
          const detail = await saving.save((form, newest) => {
            sent = form;
            const changes = changedFields(formOf(newest), form);
            return knowledgeBasesApi.update(newest.id, { ...changes, expected_revision: newest.revision });
          });
          if (kept === saving) {
            const typedSince = changedFields(sent, saving.getState().form);
            set({ ...NO_EDITS, detail });
            kept.change(typedSince);
          }
          await reload("知识策略已保存");
        }),
    },
  };
}
