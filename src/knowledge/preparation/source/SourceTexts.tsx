import type { KnowledgeSource, KnowledgeSourceBeginning } from "common/knowledge";
import { ExternalLink } from "lucide-react";
import type { FormEvent } from "react";
import { knowledgePreparationApi } from "@/core/api";
import { ChangedElsewhere } from "@/core/saving/ChangedElsewhere";
import { Button, Notice, useFocusBack } from "@/core/ui";
import { PlainText } from "../../shared/PlainText";
import { TextField } from "../../shared/TextField";
import { Section } from "../Section";
import { useKeptEditor } from "../state/useKeptEditor";
import { DRAFT_INSTRUCTIONS, type SourceActions } from "./useSourceActions";

interface Props<Source> {
  source: Source;
  actions: SourceActions;
}

/** A long text scrolls in its own box, also by keyboard, so that what stands below it stays within reach. */
const Text = ({ children, orElse }: { children: string; orElse: string }) =>
  children ? (
    <PlainText tabIndex={0} className="max-h-80 overflow-y-auto rounded-lg bg-panel px-4 py-3">
      {children}
    </PlainText>
  ) : (
    <p className="text-faint text-sm">{orElse}</p>
  );

function CorrectionForm({ source, actions }: Props<KnowledgeSource>) {
  const { id } = source;
  const kept = useKeptEditor({
    place: `knowledge-source:${id}`,
    record: source,
    formOf: ({ content }) => ({ content }),
    read: () => knowledgePreparationApi.source(id),
    fieldNames: { content: "资料正文" },
  });
  const { content } = kept.form;
  useFocusBack();
  function submit(event: FormEvent) {
    event.preventDefault();
    void actions.saveCorrection(() =>
      kept.save(({ content }, { revision }) => knowledgePreparationApi.correct(id, content, revision)),
    );
  }
  return (
    <form className="flex flex-col gap-3" onSubmit={submit}>
      <TextField
        label="资料正文"
        rows={14}
        autoFocus
        value={content}
        disabled={actions.isBusy}
        onChange={(content) => kept.change({ content })}
      />
      <ChangedElsewhere form={kept} />
      <div className="flex justify-end gap-2">
        <Button onClick={actions.cancelCorrection}>取消校正</Button>
        <Button type="submit" kind="primary" busy={actions.busyWith === "correct"} disabled={!content.trim()}>
          保存正文
        </Button>
      </div>
    </form>
  );
}

/** The three texts of a source: as collected, as worked on, and the draft. */
export function SourceTexts({ source, actions }: Props<KnowledgeSource | KnowledgeSourceBeginning>) {
  const { correcting, busyWith } = actions;
  const whole = "content" in source ? source : undefined;
  const texts = "content" in source ? source : source.beginning;
  const isLocked = !whole || !!correcting || !!source.deleted_at;
  const link = /^https?:\/\//i.test(source.source_url ?? "") && (
    <a
      href={source.source_url}
      target="_blank"
      rel="noreferrer"
      className="inline-flex items-center gap-1 text-accent text-sm hover:underline max-md:h-11"
    >
      打开原始链接
      <ExternalLink size={13} />
    </a>
  );
  const textActions = (
    <>
      <Button size="sm" disabled={isLocked} onClick={() => actions.startCorrection(whole)}>
        校正或补充正文
      </Button>
      <Button
        size="sm"
        busy={busyWith === "parse"}
        disabled={isLocked}
        onClick={() => whole && actions.parse(whole)}
      >
        重新解析
      </Button>
    </>
  );
  const draftActions = Object.entries(DRAFT_INSTRUCTIONS).map(([kind, instruction]) => (
    <Button
      key={kind}
      size="sm"
      busy={busyWith === kind}
      disabled={isLocked || !whole.content}
      onClick={() => whole && actions.makeDraft(whole, kind, instruction)}
    >
      {kind}
    </Button>
  ));

  return (
    <>
      <Section title="原始资料" actions={link}>
        <Text orElse="原文件已保存，可下载查看。">{texts.original_content}</Text>
      </Section>
      <Section title="可整理正文" actions={textActions}>
        {source.parse_error && <Notice tone="warning">{source.parse_error}</Notice>}
        {correcting ? (
          <CorrectionForm source={correcting} actions={actions} />
        ) : (
          <Text orElse="补充扫描件、图片或提取失败资料的文字后，即可开始整理。">{texts.content}</Text>
        )}
      </Section>
      {!source.deleted_at && (
        <Section title="辅助草稿（可选）" actions={draftActions}>
          <Text orElse="可以直接整理原文；需要时再生成草稿。草稿与原始依据分别保存。">
            {texts.draft_content}
          </Text>
        </Section>
      )}
    </>
  );
}
