import { type ChangeEvent, type FormEvent, useState } from "react";
import { Button, Field, TextArea, TextInput, useFocusBack } from "@/core/ui";
import type { CardReview, CardTexts } from "./useCardReview";

const FORMS = {
  card: {
    name: "编辑知识卡片",
    title: "卡片标题",
    content: "卡片正文",
    rows: 10,
    cancel: "取消修改",
    save: "保存卡片",
  },
  plan: {
    name: "编辑最终入库内容",
    title: "最终标题",
    content: "最终正文",
    rows: 12,
    cancel: "取消编辑",
    save: "保存最终内容",
  },
};

interface TextsEditorProps {
  of: keyof typeof FORMS;
  start: CardTexts;
  review: CardReview;
}

/** Edits the card itself, or what its plan will write into the base. */
export function TextsEditor({ of, start, review }: TextsEditorProps) {
  const form = FORMS[of];
  useFocusBack();
  const [texts, setTexts] = useState<CardTexts>({
    title: start.title,
    content: start.content,
    folder: start.folder,
  });

  const bind = (name: keyof CardTexts) => ({
    value: texts[name],
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      setTexts({ ...texts, [name]: target.value }),
  });

  function submit(event: FormEvent) {
    event.preventDefault();
    void review.saveEditor(texts);
  }

  return (
    <form aria-label={form.name} className="flex flex-col gap-3" onSubmit={submit}>
      <Field label={form.title}>
        {(ids) => <TextInput {...ids} {...bind("title")} required autoFocus maxLength={240} />}
      </Field>
      {of === "plan" && (
        <Field label="目录">
          {(ids) => <TextInput {...ids} {...bind("folder")} maxLength={120} placeholder="例如：产品/设计" />}
        </Field>
      )}
      <Field
        label={form.content}
        hint={of === "card" ? "修改卡片会清除之前的入库方案，需要重新检查目标库。" : undefined}
      >
        {(ids) => <TextArea {...ids} {...bind("content")} required rows={form.rows} />}
      </Field>
      <div className="flex justify-end gap-2">
        <Button onClick={review.cancelEditor}>{form.cancel}</Button>
        <Button
          type="submit"
          kind="primary"
          busy={review.busyWith === "save"}
          disabled={!texts.title.trim() || !texts.content.trim()}
        >
          {form.save}
        </Button>
      </div>
    </form>
  );
}
