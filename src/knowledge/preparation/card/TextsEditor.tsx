import { KNOWLEDGE_LIMITS, type KnowledgeCard } from "common/knowledge";
import type { ChangeEvent, FormEvent } from "react";
import { knowledgePreparationApi } from "@/core/api";
import { ChangedElsewhere } from "@/core/saving/ChangedElsewhere";
import { Button, Field, TextInput, useFocusBack } from "@/core/ui";
import { TextField } from "../../shared/TextField";
import { usePreparationStore } from "../state/PreparationProvider";
import { useKeptEditor } from "../state/useKeptEditor";
import type { CardReview } from "./useCardReview";

interface Texts {
  title: string;
  folder: string;
  content: string;
}

export const FORMS = {
  card: {
    name: "编辑知识卡片",
    title: "卡片标题",
    content: "卡片正文",
    rows: 10,
    cancel: "取消修改",
    save: "保存卡片",
    textsOf: ({ title, content }: KnowledgeCard): Texts => ({ title, content, folder: "" }),
    send: ({ id, revision }: KnowledgeCard, { title, content }: Texts) =>
      knowledgePreparationApi.editCandidate(id, { title, content, expected_revision: revision }),
  },
  plan: {
    name: "编辑最终入库内容",
    title: "最终标题",
    content: "最终正文",
    rows: 12,
    cancel: "取消编辑",
    save: "保存最终内容",
    textsOf: ({ plan }: KnowledgeCard): Texts => ({
      title: plan?.title ?? "",
      folder: plan?.folder ?? "",
      content: plan?.content ?? "",
    }),
    send: ({ id, revision, plan_version }: KnowledgeCard, texts: Texts) =>
      knowledgePreparationApi.editPlan(id, {
        ...texts,
        expected_revision: revision,
        expected_plan_version: plan_version,
      }),
  },
};

interface TextsEditorProps {
  of: keyof typeof FORMS;
  review: CardReview;
}

/** Edits the card itself, or what its plan will write into the base. */
export function TextsEditor({ of, review }: TextsEditorProps) {
  const form = FORMS[of];
  const { card } = review;
  const store = usePreparationStore();
  useFocusBack();
  const kept = useKeptEditor({
    place: `knowledge-${of}:${card.id}`,
    record: card,
    formOf: form.textsOf,
    async read() {
      const newest = await store.readCard(card.id);
      if (of === "plan" && !newest.plan) throw new Error("入库方案已在别处失效，请复制写好的内容后重新检查");
      return newest;
    },
    fieldNames: { title: form.title, folder: "目录", content: form.content },
  });
  const { title, content } = kept.form;

  const bind = (name: "title" | "folder") => ({
    value: kept.form[name],
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => kept.change({ [name]: target.value }),
  });

  function submit(event: FormEvent) {
    event.preventDefault();
    void review.saveEditor(() => kept.save((texts, newest) => form.send(newest, texts)));
  }

  return (
    <form aria-label={form.name} className="flex flex-col gap-3" onSubmit={submit}>
      <Field label={form.title}>
        {(ids) => (
          <TextInput {...ids} {...bind("title")} required autoFocus maxLength={KNOWLEDGE_LIMITS.title} />
        )}
      </Field>
      {of === "plan" && (
        <Field label="目录">
          {(ids) => (
            <TextInput
              {...ids}
              {...bind("folder")}
              maxLength={KNOWLEDGE_LIMITS.folder}
              placeholder="例如：产品/设计"
            />
          )}
        </Field>
      )}
      <TextField
        label={form.content}
        hint={of === "card" ? "修改卡片会清除之前的入库方案，需要重新检查目标库。" : undefined}
        rows={form.rows}
        value={content}
        disabled={review.isBusy}
        onChange={(content) => kept.change({ content })}
      />
      <ChangedElsewhere form={kept} />
      <div className="flex justify-end gap-2">
        <Button onClick={review.cancelEditor}>{form.cancel}</Button>
        <Button
          type="submit"
          kind="primary"
          busy={review.busyWith === "save"}
          disabled={!title.trim() || !content.trim()}
        >
          {form.save}
        </Button>
      </div>
    </form>
  );
}
