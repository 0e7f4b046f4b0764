import { type AgentProject, PROJECT_LIMITS } from "common/agent";
import { newId } from "common/new-id";
import { type FormEvent, useState } from "react";
import { useAction } from "@/core/async";
import { changedFields, isSame } from "@/core/keep-known";
import { useFormGuard } from "@/core/saving";
import { Button, Field, MobileSheet, Notice, SheetActions, SheetForm, TextArea, TextInput } from "@/core/ui";
import { agentWorkspaceApi } from "../agentWorkspaceApi";

export function ProjectDialog({
  project,
  onClose,
  onSaved,
}: {
  project?: AgentProject;
  onClose(): void;
  onSaved(project: AgentProject): void;
}) {
  const [before] = useState({
    name: project?.name ?? "",
    description: project?.description ?? "",
    instructions: project?.instructions ?? "",
  });
  const [fields, setFields] = useState(before);
  /** One dialog makes one project, however often it has to ask. */
  const [key] = useState(newId);
  const { run, isBusy, error } = useAction("操作失败，请重试", { inline: true });
  const bound = (key: keyof typeof fields) => ({
    value: fields[key],
    maxLength: PROJECT_LIMITS[key],
    onChange: ({ target }: { target: { value: string } }) => setFields({ ...fields, [key]: target.value }),
  });
  const isEdited = !isSame(fields, before);
  const guard = useFormGuard(isEdited, "项目尚未保存，确定放弃修改吗？");

  function close() {
    if (!isBusy && guard.mayClose()) onClose();
  }
  async function submit(event: FormEvent) {
    event.preventDefault();
    const isSaved = await run(async () => {
      const saved = await (project
        ? agentWorkspaceApi.changeProject(project.id, changedFields(before, fields))
        : agentWorkspaceApi.createProject(fields, key));
      guard.forget();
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
