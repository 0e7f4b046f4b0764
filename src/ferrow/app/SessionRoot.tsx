import type { MailSession } from "common/webmail";
import { useCallback, useEffect, useState } from "react";
import { Failed, Waiting } from "../core/kit/states";
import { setPageUser } from "../core/page-user";
import { QueryProvider } from "../core/rpc/QueryProvider";
import { loadSession, useSession } from "../core/rpc/session";
import { SignedInApp } from "./SignedInApp";

const AuthenticatedApp = () =>
  useSession().data?.user ? <SignedInApp /> : <Failed>登录已过期，请返回应用重新打开邮箱。</Failed>;

export function SessionRoot({ known }: { known?: MailSession }) {
  const [session, setSession] = useState(known);
  const [error, setError] = useState("");
  const load = useCallback(() => {
    setError("");
    loadSession().then(
      ({ data }) => {
        setPageUser(data.user?.id);
        setSession((earlier) => earlier ?? data);
      },
      ({ message }) => setError(message),
    );
  }, []);
  useEffect(() => {
    if (!known) load();
  }, [known, load]);

  if (!session) return error ? <Failed onRetry={load}>{error}</Failed> : <Waiting>正在打开邮箱…</Waiting>;
  return (
    <QueryProvider connectionId={`user:${session.user?.id ?? ""}`} initialSession={session}>
      <AuthenticatedApp />
    </QueryProvider>
  );
}
