import { Mails } from "lucide-react";
import { ConnectMailboxDialog } from "../connect/ConnectMailboxDialog";
import { useConnections } from "../core/data/connections";
import { Button } from "../core/kit/Button";
import { Failed, Waiting } from "../core/kit/states";
import { MailPage } from "../mail/MailPage";
import { UnifiedMailPage } from "../mail/UnifiedMailPage";

const Onboarding = () => (
  <section className="mx-auto flex h-full max-w-md flex-col items-center justify-center gap-2 p-6 text-center">
    <span className="mb-2 flex size-14 items-center justify-center rounded-xl bg-accent-soft text-accent">
      <Mails aria-hidden size={28} strokeWidth={1.5} />
    </span>
    <h2 className="font-semibold text-xl">连接常用邮箱，统一收发邮件</h2>
    <p className="mb-4 text-muted">
      支持 QQ、163、126、Gmail 和企业邮箱。首次授权后，所有邮箱集中查看，无需反复登录或切换。
    </p>
    <ConnectMailboxDialog>
      <Button>连接第一个邮箱</Button>
    </ConnectMailboxDialog>
  </section>
);

/** A list of mailboxes that is known stays, also when asking for it again fails. */
export function MailRoute({ unified = false }) {
  const { data, error, refetch } = useConnections();
  if (!data)
    return error ? <Failed onRetry={refetch}>{error.message}</Failed> : <Waiting>正在读取邮箱账户…</Waiting>;
  if (data.connections.length === 0) return <Onboarding />;
  return unified ? <UnifiedMailPage /> : <MailPage />;
}
