import type { MailAccount } from "common/mail";
import { Send, X } from "lucide-react";
import { type ChangeEvent, type FormEvent, type KeyboardEvent, useId, useState } from "react";
import { useStore } from "zustand";
import { api } from "@/core/api";
import { useAction } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import { useUnloadGuard } from "@/core/saving";
import { Button, IconButton, isComposing, Modal, Notice, Select, useIsWide, useToast } from "@/core/ui";
import { accountLabel } from "../rules/mail-texts";
import { hasGoneBefore } from "./hasGoneBefore";
import type { KeptLetter, Letter } from "./letter";

const SUBJECT_LENGTH = 200;
const LINE =
  "mx-5 flex h-11 shrink-0 items-center border-line border-b transition-colors focus-within:border-accent";
const LABEL = "w-14 shrink-0 text-muted text-sm";
const INPUT = "h-full min-w-0 flex-1 bg-transparent px-2 outline-none";

interface MailComposeDialogProps {
  accounts: readonly MailAccount[];
  initialAccountId: number | null;
  letter: KeptLetter;
  onClose(): void;
}

export function MailComposeDialog(props: MailComposeDialogProps) {
  const { accounts, initialAccountId, letter, onClose } = props;
  const { form } = useStore(letter);
  const toast = useToast();
  const ids = useId();
  const isWide = useIsWide();
  const [chosenId, setChosenId] = useState(initialAccountId);
  const account = accounts.find(({ id }) => id === (form.accountId ?? chosenId)) ?? accounts[0];
  const [to, cc] = [form.to.trim(), form.cc.trim()];
  const [subject, body] = [form.subject.trim(), form.body.trim()];
  const canSend = Boolean(account && to && subject && body);
  const sending = useAction();
  /** Why the last try did not go out, until the next try or edit. */
  const [failure, setFailure] = useState("");
  useUnloadGuard(body !== "");

  /** A letter that was begun goes on from its own mailbox, whichever the next dialog opens with. */
  function change(fields: Partial<Letter>, accountId = account?.id ?? null) {
    const { to, cc, subject, body } = { ...form, ...fields };
    letter.change({ ...fields, accountId: to || cc || subject || body ? accountId : null });
  }

  const bind = (field: Exclude<keyof Letter, "accountId">) => ({
    id: `${ids}-${field}`,
    value: form[field],
    // What is changed now would not be in the mail that is on its way.
    readOnly: sending.isBusy,
    onChange({ target }: ChangeEvent<{ value: string }>) {
      setFailure("");
      change({ [field]: target.value });
    },
  });

  function submit(event: FormEvent) {
    event.preventDefault();
    if (!canSend) return;
    setFailure("");
    sending.run(async () => {
      try {
        const mail = { account_id: account?.id, to, cc: cc || undefined, subject, body };
        await letter.save((_form, _record, key) => api.mail.sendEmail(mail, key));
      } catch (error) {
        if (hasGoneBefore(error)) letter.beginAnother();
        const reason = messageOf(error, "邮件发送失败", { withDetails: true });
        toast.error(`发送失败：${reason}`);
        setFailure(reason);
        return;
      }
      toast.success("邮件发送成功");
      letter.clear();
      onClose();
    });
  }

  function onKeyDown(event: KeyboardEvent<HTMLFormElement>) {
    if (event.key !== "Enter" || !(event.ctrlKey || event.metaKey) || isComposing(event)) return;
    event.preventDefault();
    event.currentTarget.requestSubmit();
  }

  // What was written waits here while the window is too narrow.
  if (!isWide) return null;
  return (
    <Modal
      aria-label="写邮件"
      onClose={() => sending.isBusy || onClose()}
      startAt="field"
      overlayClassName="items-center justify-center p-6"
      className="h-full max-h-160 w-full max-w-3xl rounded-xl bg-raised shadow-floating"
    >
      <form className="flex min-h-0 flex-1 flex-col" onSubmit={submit} onKeyDown={onKeyDown}>
        <header className="flex items-center justify-between pt-2.5 pr-2.5 pb-1 pl-5">
          <h2 className="font-semibold text-lg">写邮件</h2>
          <IconButton label="关闭写邮件" disabled={sending.isBusy} onClick={onClose}>
            <X size={18} />
          </IconButton>
        </header>
        <div className={LINE}>
          <label htmlFor={`${ids}-from`} className={LABEL}>
            发件人
          </label>
          <Select
            id={`${ids}-from`}
            look="quiet"
            value={account?.id}
            onChange={({ target }) => {
              setChosenId(Number(target.value));
              change({}, Number(target.value));
            }}
          >
            {accounts.map((choice) => (
              <option key={choice.id} value={choice.id}>
                {`${accountLabel(choice)} <${choice.email}>`}
              </option>
            ))}
          </Select>
        </div>
        <label className={LINE}>
          <span className={LABEL}>收件人</span>
          <input {...bind("to")} type="email" required placeholder="输入收件人邮箱" className={INPUT} />
        </label>
        <label className={LINE}>
          <span className={LABEL}>抄送</span>
          <input {...bind("cc")} type="email" placeholder="可选" className={INPUT} />
        </label>
        <div className={LINE}>
          <label htmlFor={`${ids}-subject`} className={LABEL}>
            主题
          </label>
          <input
            {...bind("subject")}
            required
            maxLength={SUBJECT_LENGTH}
            placeholder="输入邮件主题"
            className={INPUT}
          />
          <span className="text-faint text-xs tabular-nums">
            {form.subject.length}/{SUBJECT_LENGTH}
          </span>
        </div>
        <textarea
          {...bind("body")}
          required
          aria-label="正文"
          placeholder="输入邮件正文…"
          className="min-h-0 flex-1 resize-none bg-transparent px-5 py-4 text-lg outline-none"
        />
        {failure && (
          <Notice tone="danger" className="mx-5 mb-3 whitespace-pre-line">
            邮件没有发出：{failure}
          </Notice>
        )}
        <footer className="flex items-center justify-between border-line border-t px-5 py-3">
          <span className="text-faint text-xs tabular-nums">
            {form.body.length} 字 · ⌘Enter 发送 · Esc 关闭
          </span>
          <Button
            kind="primary"
            type="submit"
            icon={<Send size={14} />}
            busy={sending.isBusy}
            disabled={!canSend}
          >
            {sending.isBusy ? "发送中" : "发送"}
          </Button>
        </footer>
      </form>
    </Modal>
  );
}
