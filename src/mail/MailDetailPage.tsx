/*
 * Shows one mail on a page of its own, with the mail beside or above the panel for a reply. The id
 * comes from the address; the mail is loaded by it and handed to the actions and both panels. The
 * same frame with its way back surrounds every outcome: no such mail, loading, failure and the
 * mail itself.
 */
import { ArrowLeft, MailX } from "lucide-react";
import { type ReactNode, useState } from "react";
import { Link, useParams } from "react-router";
import { EmptyState, FailedState, LoadingState } from "@/core/ui";
import { DetailActions } from "./detail/DetailActions";
import { MailPanel } from "./detail/MailPanel";
import { ReplyPanel } from "./detail/ReplyPanel";
import { useEmail } from "./reading/open-mail";
import { useTranslation } from "./reading/useTranslation";
import { ASSISTANT_PATH, readId } from "./rules/address";

export default function MailDetailPage() {
  const id = readId(useParams().id);
  // Loading sits in a component of its own, so its hooks run only with a usable id.
  if (id) return <MailDetail id={id} />;
  return (
    <Frame>
      <EmptyState icon={<MailX size={28} strokeWidth={1.5} />} title="邮件不存在" />
    </Frame>
  );
}

function MailDetail({ id }: { id: number }) {
  const { data: mail, error, reload, patch } = useEmail(id);
  const translation = useTranslation(id);
  const [tone, setTone] = useState("professional");
  // An error is shown only while there is no mail to show.
  if (!mail) {
    return (
      <Frame>
        {error ? <FailedState message={error} onRetry={reload} /> : <LoadingState label="加载中..." />}
      </Frame>
    );
  }
  // The key builds the frame's content anew for another id, so nothing typed or opened there
  // carries over. The tone is kept above it and survives.
  return (
    <Frame
      key={id}
      actions={
        <DetailActions mail={mail} onStarred={(is_starred) => patch((shown) => ({ ...shown, is_starred }))} />
      }
    >
      <div className="flex min-h-full max-lg:flex-col lg:h-full">
        <MailPanel mail={mail} translation={translation} />
        <ReplyPanel mail={mail} tone={tone} onTone={setTone} />
      </div>
    </Frame>
  );
}

const Frame = ({ actions, children }: { actions?: ReactNode; children: ReactNode }) => (
  <div className="flex h-full flex-col">
    <div className="flex h-11 shrink-0 items-center gap-0.5 border-line border-b px-2">
      <Link
        to={ASSISTANT_PATH}
        className="mr-auto flex h-8 items-center gap-1.5 rounded-md px-2 text-muted text-sm transition-colors hover:bg-hover hover:text-ink active:bg-pressed max-md:h-11"
      >
        <ArrowLeft size={16} />
        返回收件箱
      </Link>
      {actions}
    </div>
    <div className="min-h-0 flex-1 overflow-y-auto">{children}</div>
  </div>
);
