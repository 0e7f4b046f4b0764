import { type ChangeEvent, type FormEvent, useRef, useState } from "react";
import { Button, Field, TextInput, useFocusBack } from "@/core/ui";
import { isBlank, TextField, type TypedText } from "../../shared/TextField";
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
  const [names, setNames] = useState({ title: start.title, folder: start.folder });
  const content = useRef<TypedText>(start.content);
  const [isEmpty, setEmpty] = useState(isBlank(start.content));

  const bind = (name: keyof typeof names) => ({
    value: names[name],
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => setNames({ ...names, [name]: target.value }),
  });

  function submit(event: FormEvent) {
    event.preventDefault();
    void review.saveEditor({ ...names, content: `${content.current}` });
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
      <TextField
        label={form.content}
        hint={of === "card" ? "修改卡片会清除之前的入库方案，需要重新检查目标库。" : undefined}
        rows={form.rows}
        start={start.content}
        disabled={review.isBusy}
        onChange={(typed) => {
          content.current = typed;
          setEmpty(isBlank(typed));
        }}
      />
      <div className="flex justify-end gap-2">
        <Button onClick={review.cancelEditor}>{form.cancel}</Button>
        <Button
          type="submit"
          kind="primary"
          busy={review.busyWith === "save"}
          disabled={!names.title.trim() || isEmpty}
        >
          {form.save}
        </Button>
      </div>
    </form>
  );
}
