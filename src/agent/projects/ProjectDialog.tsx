/*
 * Edits the name, description and instructions of a project in a sheet, for one that exists or for
 * a new one. The values live in useKeptForm: the inputs write into it through bound, and submit
 * passes them to kept.save, whose callback chooses between changing and creating. The saved
 * project goes to onSaved first, and the sheet closes after that.
 */
import { type AgentProject, PROJECT_LIMITS } from "common/agent";
import type { FormEvent } from "react";
import { agentWorkspaceApi } from "@/core/api";
import { useAction } from "@/core/async";
import { changedFields } from "@/core/keep-known";
import { ChangedElsewhere } from "@/core/saving/ChangedElsewhere";
import { useKeptForm } from "@/core/saving/useKeptForm";
import { Button, Field, MobileSheet, Notice, SheetActions, SheetForm, TextArea, TextInput } from "@/core/ui";

const FIELD_NAMES = { name: "项目名称", description: "项目描述", instructions: "项目说明" };

/**
 * Missing texts become "", so the inputs stay controlled from the first draw. The newest record
 * goes through here as well when saving, so that both sides of the comparison have the same shape.
 */
const fieldsOf = (project?: AgentProject) => ({
  name: project?.name ?? "",
  description: project?.description ?? "",
  instructions: project?.instructions ?? "",
});

export function ProjectDialog({
  project,
  onClose,
  onSaved,
}: {
  project?: AgentProject;
  onClose(): void;
  onSaved(project: AgentProject): void;
}) {
  // Without a project the place ends in "new" and read is undefined, as there is no record to
  // fetch yet.
  const kept = useKeptForm({
    place: `agent-project:${project?.id ?? "new"}`,
    record: project,
    formOf: fieldsOf,
    read: project && (() => agentWorkspaceApi.getProject(project.id)),
    fieldNames: FIELD_NAMES,
    question: "项目尚未保存，确定放弃修改吗？",
  });
  const { form: fields, change } = kept;
  const { run, isBusy, error } = useAction("操作失败，请重试", { inline: true });
  // The keys of the form double as keys of PROJECT_LIMITS, so a field added to fieldsOf needs a
  // limit there too.
  const bound = (key: keyof typeof fields) => ({
    value: fields[key],
    maxLength: PROJECT_LIMITS[key],
    onChange: ({ target }: { target: { value: string } }) => change({ [key]: target.value }),
  });
  // While a save is running this does nothing, and mayClose is not even asked.
  function close() {
    if (!isBusy && kept.mayClose()) onClose();
  }
  async function submit(event: FormEvent) {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    const isSaved = await run(async () => {
      // The inner fields hide the outer ones on purpose: what is sent is what save hands over. The
      // differences and expected_revision must both be taken from newest, not from the project
      // prop, so that they describe the same record.
      const saved = await kept.save((fields, newest, key) =>
        newest
          ? agentWorkspaceApi.changeProject(newest.id, {
              ...changedFields(fieldsOf(newest), fields),
              expected_revision: newest.revision,
            })
          : agentWorkspaceApi.createProject(fields, key),
      );
      // Inside run, so the sheet stays busy until the parent has been told.
      onSaved(saved);
    });
    if (isSaved) onClose();
  }
  return (
    <MobileSheet
      title={project ? "项目设置" : "新建项目"}
      desktopDialog
      focusInput
      busy={isBusy}
      onClose={close}
    >
      <SheetForm busy={isBusy} className="flex flex-col gap-4" onSubmit={submit}>
        <Field label="项目名称">
          {(ids) => (
            <TextInput
              {...ids}
              {...bound("name")}
              required
              autoComplete="off"
              placeholder="例如：产品改版、我的学习计划"
            />
          )}
        </Field>
        <Field label="项目描述">
          {(ids) => <TextInput {...ids} {...bound("description")} placeholder="这个项目希望完成什么？" />}
        </Field>
        <Field label="项目说明" hint="项目内的新对话和后续消息都会使用这些说明。">
          {(ids) => (
            <TextArea
              {...ids}
              {...bound("instructions")}
              rows={6}
              placeholder="告诉 AI 这个项目的背景、目标、回答风格或需要遵循的要求。"
            />
          )}
        </Field>
        {error && <Notice tone="danger">{error}</Notice>}
        <ChangedElsewhere form={kept} />
        <SheetActions>
          <Button disabled={isBusy} onClick={close}>
            取消
          </Button>
          <Button type="submit" kind="primary" busy={isBusy} disabled={isBusy || !fields.name.trim()}>
            {project ? "保存设置" : "创建项目"}
          </Button>
        </SheetActions>
      </SheetForm>
    </MobileSheet>
  );
}
