/*
 * Shows a form for a title and an optional description and creates a knowledge base from it.
 * useKeptForm holds the typed text, and its save passes the fields and a key to the API call. The
 * store's createBase wraps that call as a page action; once it succeeds, the store closes the
 * dialog and moves to the new base.
 */
import { BASE_LIMITS } from "common/knowledge-bases";
import { knowledgeBasesApi } from "@/core/api";
import { useKeptForm } from "@/core/saving/useKeptForm";
import { Button, Field, SheetForm, TextArea, TextInput } from "@/core/ui";
import { KBModal } from "../../shared/KBModal";
import { useBasesStore, useIsBusy } from "../state/context";

/**
 * Stands outside the component, so each render passes the same object as the record.
 */
const EMPTY = { name: "", description: "" };

export function CreateBaseDialog() {
  const { createBase, closeDialog } = useBasesStore();
  const isBusy = useIsBusy();
  const { form, change, save, mayClose } = useKeptForm({
    place: "knowledge-base:new",
    record: EMPTY,
    formOf: (empty) => empty,
    question: "知识库尚未创建，确定放弃填写的内容吗？",
  });
  return (
    <KBModal title="创建知识库" busy={isBusy} onClose={() => mayClose() && closeDialog()}>
      <SheetForm
        busy={isBusy}
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          event.preventDefault();
          // createBase sets the busy state and reports a failure, while save supplies the fields
          // and the key. When the call rejects, the dialog stays open, because createBase clears
          // it only after the new base has arrived.
          void createBase(() => save((fields, _, key) => knowledgeBasesApi.create(fields, key)));
        }}
      >
        <p className="text-muted text-sm">创建后可以编写文章，或接收知识整理中已确认的卡片。</p>
        <Field label="知识库标题">
          {(ids) => (
            <TextInput
              {...ids}
              required
              maxLength={BASE_LIMITS.name}
              placeholder="例如：产品知识、工作经验、个人学习"
              value={form.name}
              onChange={({ target }) => change({ name: target.value })}
            />
          )}
        </Field>
        <Field label="用途与范围（选填）">
          {(ids) => (
            <TextArea
              {...ids}
              rows={3}
              maxLength={BASE_LIMITS.description}
              placeholder="你希望收录什么，帮助自己解决哪些问题？"
              value={form.description}
              onChange={({ target }) => change({ description: target.value })}
            />
          )}
        </Field>
        <footer className="flex items-center justify-between">
          <span className="text-faint text-xs">默认仅当前账号可见</span>
          <Button type="submit" kind="primary" busy={isBusy}>
            创建知识库
          </Button>
        </footer>
      </SheetForm>
    </KBModal>
  );
}
