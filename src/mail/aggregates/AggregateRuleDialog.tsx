import type { MailAggregateRuleInput } from "common/mail";
import { X } from "lucide-react";
import { useId } from "react";
import { Button, Field, IconButton, Modal, Select, TextInput } from "@/core/ui";
import { MATCH_LABELS } from "../rules/aggregates";
import { useMail, useMailStore } from "../state/MailProvider";

export function AggregateRuleDialog() {
  const store = useMailStore();
  const form = useMail((state) => state.ruleForm);
  const isBusy = useMail((state) => state.isCreatingRule);
  const heading = useId();
  if (!form) return null;
  const bySender = form.match_type === "sender";
  const close = () => isBusy || store.setState({ ruleForm: null });
  const fill = (match_type: MailAggregateRuleInput["match_type"], text: string) =>
    store.setState({ ruleForm: { match_type, name: text, match_value: text } });

  return (
    <Modal
      aria-labelledby={heading}
      onClose={close}
      onEscape={() => {}}
      startAt="field"
      overlayClassName="items-end justify-center sm:items-center sm:p-4"
      className="max-h-full w-full overflow-y-auto rounded-t-xl bg-raised pb-[env(safe-area-inset-bottom)] shadow-floating sm:max-w-md sm:rounded-xl"
    >
      <header className="flex items-start gap-2 py-3 pr-2.5 pl-5">
        <div className="flex-1 pt-1">
          <h2 id={heading} className="font-semibold text-lg">
            新建邮件聚合
          </h2>
          <p className="text-muted text-sm">匹配的新旧邮件会直接收拢在收件箱列表中</p>
        </div>
        <IconButton label="关闭" disabled={isBusy} onClick={close}>
          <X size={18} />
        </IconButton>
      </header>
      <form
        noValidate
        className="flex flex-col gap-3 px-5 pt-1 pb-5"
        onSubmit={(event) => {
          event.preventDefault();
          store.createAggregateRule();
        }}
      >
        <Field label="聚合方式">
          {(ids) => (
            <Select
              {...ids}
              value={form.match_type}
              onChange={({ target }) => fill(target.value === "sender" ? "sender" : "subject", "")}
            >
              <option value="sender">{MATCH_LABELS.sender.full}</option>
              <option value="subject">{MATCH_LABELS.subject.full}</option>
            </Select>
          )}
        </Field>
        <Field label={bySender ? "发件人邮箱" : "主题关键词"}>
          {(ids) => (
            <TextInput
              {...ids}
              type={bySender ? "email" : "text"}
              placeholder={bySender ? "name@example.com" : "例如：周报、报销、项目名"}
              value={form.match_value}
              onChange={({ target }) => fill(form.match_type, target.value)}
            />
          )}
        </Field>
        <div className="mt-2 flex justify-end gap-2">
          <Button disabled={isBusy} onClick={close}>
            取消
          </Button>
          <Button kind="primary" type="submit" busy={isBusy} disabled={!form.match_value.trim()}>
            {isBusy ? "创建中" : "确定聚合"}
          </Button>
        </div>
      </form>
    </Modal>
  );
}
