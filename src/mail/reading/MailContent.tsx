import type { Email } from "common/mail";
import { MailBodyFrame } from "../body/MailBodyFrame";

const COLUMN = "wrap-anywhere mx-auto max-w-195 px-4 pt-5 pb-8 sm:px-6";
const TEXT = "whitespace-pre-wrap text-lg/[1.72]";

/** The body of a mail, or in its place the translation. */
export function MailContent({ mail, translation }: { mail: Email; translation: string }) {
  if (translation) {
    return (
      <section className={COLUMN}>
        <h2 className="mb-2 font-medium text-accent text-sm">邮件译文</h2>
        <p className={TEXT}>{translation}</p>
        <p className="mt-4 text-faint text-xs">AI 翻译，请结合原文核对专有名词和关键数据</p>
      </section>
    );
  }
  if (!mail.body_html) {
    // The page is not to be translated by the browser, but a mail may be.
    return (
      <p translate="yes" className={`${COLUMN} ${TEXT}`}>
        {mail.body_text || mail.snippet || "邮件没有正文内容"}
      </p>
    );
  }
  return (
    <div className="dark:px-4 dark:py-3 sm:dark:px-6">
      <MailBodyFrame
        key={mail.id}
        emailId={mail.id}
        html={mail.body_html}
        images={mail.remote_images}
        remoteImageCount={mail.remote_image_count}
      />
    </div>
  );
}
