/*
 * Shows the mail whose id the store holds as open, or an invitation to choose one. The id leads to
 * a load, and the loaded mail is passed down to the action bar, the heading and the body. Showing
 * a mail also marks it as read, on the server and in the list. The translation is held at the top
 * and handed down, because both the controls and the body depend on it.
 */
import type { Email } from "common/mail";
import { Copy, MailOpen, Sparkles } from "lucide-react";
import { useEffect } from "react";
import { copyText } from "@/core/format";
import { formatTimestamp } from "@/core/format/dates";
import { EmptyState, FailedState, IconButton, LoadingState, useToast } from "@/core/ui";
import { MailContent } from "../reading/MailContent";
import { useEmail, useMarkRead } from "../reading/open-mail";
import { TranslationControls } from "../reading/TranslationControls";
import { TRANSLATION_TARGETS, type Translation, useTranslation } from "../reading/useTranslation";
import { senderLabel, subjectLabel } from "../rules/mail-texts";
import { SenderAvatar } from "../SenderAvatar";
import { useMail, useMailStore } from "../state/MailProvider";
import { PreviewActions } from "./PreviewActions";

export function MailPreviewPane() {
  const openId = useMail((state) => state.openId);
  // Held above the keyed OpenMail, so the chosen target language survives a change of mail. Inside
  // it, the key would reset the target with every new id.
  const translation = useTranslation(openId);
  return (
    <section aria-label="邮件预览" className="min-w-0 flex-1">
      {openId ? (
        <OpenMail key={openId} id={openId} translation={translation} />
      ) : (
        <div data-testid="mail-preview-empty" className="h-full">
          <EmptyState icon={<MailOpen size={28} strokeWidth={1.5} />} title="选择邮件，直接在右侧阅读">
            无需离开收件箱，正文、摘要和翻译都会显示在这里。
          </EmptyState>
        </div>
      )}
    </section>
  );
}

/**
 * The error is tested before the mail, so a failure takes the place of the whole panel and offers
 * a reload. The loaded mail is a copy apart from the store's list; patch puts a new star into it
 * without loading again.
 */
function OpenMail({ id, translation }: { id: number; translation: Translation }) {
  const { data: mail, error, reload, patch } = useEmail(id);
  if (error) return <FailedState message={error} onRetry={reload} />;
  if (!mail) return <LoadingState label="正在打开邮件" />;
  return (
    <article data-printed data-testid="mail-preview-panel" className="flex h-full flex-col">
      <PreviewActions mail={mail} onStarred={(is_starred) => patch((shown) => ({ ...shown, is_starred }))} />
      <Reading mail={mail} translation={translation} />
    </article>
  );
}

/**
 * Mounted once the mail is there, so its effects can rely on a full mail and nothing is marked as
 * read while loading or after a failed load.
 */
function Reading({ mail, translation }: { mail: Email; translation: Translation }) {
  const { flagMails, refreshCounts } = useMailStore();
  // Tells the server, unless the mail was already read, and refreshes the unread counts after
  // success.
  useMarkRead(mail, refreshCounts);
  // Marks the row in the list at once, without waiting for the server. The effect hangs on the id
  // and not on is_read, so a later “mark as unread” is not undone by the next render. For the same
  // reason flagMails must stay the same function between renders.
  useEffect(() => flagMails([mail.id], { is_read: 1 }), [flagMails, mail.id]);

  // The summary gives way as soon as there is a translated text, and returns with the original.
  // The heading stays in place while the area below it scrolls.
  return (
    <>
      <header className="shrink-0 border-line border-b px-6 pt-4 pb-3">
        <h2 title={mail.subject} className="wrap-anywhere line-clamp-3 font-semibold text-xl">
          {subjectLabel(mail)}
        </h2>
        <div className="mt-2.5 flex flex-wrap items-center gap-x-4 gap-y-2">
          <Sender mail={mail} />
          <TranslationControls
            translation={translation}
            targets={TRANSLATION_TARGETS}
            translateLabel="翻译"
            originalLabel="原文"
          />
        </div>
      </header>
      <div data-testid="mail-reading-area" className="min-h-0 flex-1 overflow-y-auto">
        {mail.ai_summary && !translation.text && (
          <div className="mx-auto max-w-195 px-6 pt-4">
            <details open className="group rounded-lg bg-accent-soft text-sm">
              <summary className="flex list-none items-center gap-1.5 rounded-lg px-3 py-2 font-medium text-accent">
                <Sparkles size={14} />
                AI 摘要
                <span className="ml-auto font-normal text-muted text-xs group-open:hidden">展开</span>
              </summary>
              <p className="wrap-anywhere -mt-1 px-3 pb-2.5">{mail.ai_summary}</p>
            </details>
          </div>
        )}
        <MailContent mail={mail} translation={translation.text} />
      </div>
    </>
  );
}

/**
 * The label may be a name, so the full address is in the tooltip, and the button copies the
 * address, not the label. A mail without a recipient shows the address of the account that holds
 * it.
 */
function Sender({ mail }: { mail: Email }) {
  const toast = useToast();
  // Both outcomes are handled here, so a refused clipboard ends in a message and not in an
  // unhandled rejection.
  const copy = () =>
    copyText(mail.from_address).then(
      () => toast.success("发件人地址已复制"),
      () => toast.error("复制失败"),
    );
  return (
    <div className="flex min-w-0 flex-1 basis-64 items-center gap-2.5">
      <SenderAvatar mail={mail} className="size-9" />
      <div className="min-w-0">
        <div className="flex items-center gap-0.5">
          <span title={mail.from_address} className="truncate font-medium">
            {senderLabel(mail)}
          </span>
          <IconButton size="sm" label="复制发件人地址" onClick={copy}>
            <Copy size={13} />
          </IconButton>
        </div>
        <p className="wrap-anywhere line-clamp-2 text-faint text-xs">
          发至 {mail.to_address || mail.account_email} ·{" "}
          <time className="whitespace-nowrap">{formatTimestamp(mail.date)}</time>
        </p>
      </div>
    </div>
  );
}
