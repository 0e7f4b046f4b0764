import { KNOWLEDGE_LIMITS, type KnowledgeSource } from "common/knowledge";
import { FileUp, TextCursorInput } from "lucide-react";
import { type ChangeEvent, type FormEvent, useRef, useState } from "react";
import { api, knowledgePreparationApi } from "@/core/api";
import { useAction } from "@/core/async";
import { Button, Field, Segmented, TextArea, TextInput, useToast } from "@/core/ui";
import { TextField } from "../../shared/TextField";
import { NOTHING_CAPTURED, withFound } from "../rules/capture";
import { ACTION_FAILED } from "../rules/labels";
import { useUnsavedFlag } from "../state/PreparationProvider";
import { useKeptEditor } from "../state/useKeptEditor";
import { FileChoice, MOST_FILES } from "./FileChoice";
import { uploadEach } from "./uploadEach";

const MODES = [
  { value: "text", label: "文字或链接", icon: TextCursorInput },
  { value: "file", label: "上传文件", icon: FileUp },
] as const;

export function MaterialCaptureForm({
  onSaved,
}: {
  onSaved(source: KnowledgeSource, textless?: string[]): void;
}) {
  const toast = useToast();
  const { run, isBusy, busyWith } = useAction(ACTION_FAILED);
  const [mode, setMode] = useState<"text" | "file">("text");
  const [files, setFiles] = useState<File[]>([]);
  const kept = useKeptEditor({
    place: "knowledge-source:new",
    record: NOTHING_CAPTURED,
    formOf: (nothing) => nothing,
  });
  /** What was found in the pasted text last. Whatever else stands in the fields was typed. */
  const found = useRef(NOTHING_CAPTURED);
  const { pasted, title, content } = kept.form;
  const isComplete = mode === "file" ? files.length > 0 : !!title.trim() && !!content.trim();
  useUnsavedFlag("isCaptureUnsaved", kept.isEdited || files.length > 0);
  useUnsavedFlag("isCaptureBusy", isBusy);

  const bind = (name: keyof typeof kept.form) => ({
    value: kept.form[name],
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      kept.change({ [name]: target.value }),
  });

  function chooseFiles(chosen: File[]) {
    const left = chosen.slice(MOST_FILES);
    setFiles(chosen.slice(0, MOST_FILES));
    if (left.length > 0)
      toast.info(`一次最多 ${MOST_FILES} 份，从「${left[0]?.name}」起的 ${left.length} 份没有加入`);
  }

  async function readPasted() {
    const { source_title, source_content, source_url, warning } = await api.knowledge.parse(pasted);
    const now = { pasted, title: source_title, content: source_content, link: source_url ?? "" };
    kept.change(withFound(kept.form, found.current, now));
    found.current = now;
    if (warning) toast.info(warning);
  }

  async function saveText() {
    const { source } = await kept.save(({ title, content, link }, _, key) =>
      knowledgePreparationApi.create({ title, content, source_url: link || undefined }, key),
    );
    onSaved(source);
  }

  async function saveFiles() {
    const { last, textless, failures } = await uploadEach(files);
    if (failures) toast.error(failures);
    if (last) onSaved(last, textless);
  }

  function submit(event: FormEvent) {
    event.preventDefault();
    if (isComplete) void run(mode === "file" ? saveFiles : saveText, "save");
  }

  return (
    <form onSubmit={submit}>
      <fieldset disabled={isBusy} className="flex min-w-0 flex-col gap-3">
        <Segmented label="收集方式" options={MODES} value={mode} onChange={setMode} />
        {mode === "file" ? (
          <FileChoice files={files} onChange={chooseFiles} />
        ) : (
          <>
            <Field label="粘贴链接或分享内容">
              {(ids) => <TextArea {...ids} {...bind("pasted")} rows={3} />}
            </Field>
            <Button
              className="self-start"
              busy={busyWith === "read"}
              disabled={!pasted.trim()}
              onClick={() => run(readPasted, "read")}
            >
              识别并提取正文
            </Button>
            <Field label="资料标题">
              {(ids) => <TextInput {...ids} {...bind("title")} required maxLength={KNOWLEDGE_LIMITS.title} />}
            </Field>
            <Field label="原始链接（可选）">
              {(ids) => <TextInput {...ids} {...bind("link")} type="url" />}
            </Field>
            <TextField
              label="原始正文"
              rows={8}
              value={content}
              disabled={isBusy}
              onChange={(content) => kept.change({ content })}
            />
          </>
        )}
        <p className="text-muted text-sm">保存到全局收集箱，提炼卡片后再逐条选择知识库。</p>
        <Button
          type="submit"
          kind="primary"
          className="md:self-end"
          busy={busyWith === "save"}
          disabled={!isComplete}
        >
          保存原始资料
        </Button>
      </fieldset>
    </form>
  );
}
