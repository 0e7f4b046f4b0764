import type { Email } from "common/mail";
import { Sparkles } from "lucide-react";
import { formatTimestamp } from "@/core/format/dates";
import { Chip, Notice } from "@/core/ui";
import { MailContent } from "../reading/MailContent";
import { useMarkRead } from "../reading/open-mail";
import { TranslationControls } from "../reading/TranslationControls";
import { TRANSLATION_TARGETS, type Translation } from "../reading/useTranslation";
import { senderLabel, subjectLabel } from "../rules/mail-texts";
import { SenderAvatar } from "../SenderAvatar";

const TARGETS = TRANSLATION_TARGETS.slice(0, 4);

export function MailPanel({ mail, translation }: { mail: Email; translation: Translation }) {
  useMarkRead(mail);
  return (
    <article data-printed data-testid="mail-content-panel" className="min-w-0 flex-1 lg:overflow-y-auto">
      <header className="wrap-anywhere mx-auto flex max-w-195 flex-col gap-3 px-4 pt-5 sm:px-6">
        <h1 className="font-semibold text-xl md:text-2xl">{subjectLabel(mail)}</h1>
        <div className="flex items-center gap-2.5">
          <SenderAvatar mail={mail} className="size-9" />
          <div className="min-w-0">
            <p>
              <span className="font-medium">{senderLabel(mail)}</span>
              {mail.from_name && <span className="text-muted text-sm">{` <${mail.from_address}>`}</span>}
            </p>
            <p className="text-faint text-xs">
              收件人: {mail.to_address} ·{" "}
              <time className="whitespace-nowrap">{formatTimestamp(mail.date)}</time>
            </p>
          </div>
        </div>
        {mail.ai_summary && (
          <Notice role="note" tone="accent" icon={<Sparkles size={14} />} title="AI 摘要">
            <p>{mail.ai_summary}</p>
            <p className="mt-1 text-muted text-xs">来源：当前邮件主题与正文 · AI 生成，请对照下方原文核对</p>
          </Notice>
        )}
        <div className="flex flex-wrap items-center gap-2 border-line border-b pb-2">
          {mail.ai_category && <Chip>{mail.ai_category}</Chip>}
          <div className="ml-auto">
            <TranslationControls
              translation={translation}
              targets={TARGETS}
              translateLabel="翻译邮件"
              originalLabel="查看原文"
            />
          </div>
        </div>
      </header>
      <MailContent mail={mail} translation={translation.text} />
    </article>
  );
}
