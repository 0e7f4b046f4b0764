/*
 * Lets a page show only to those who may see it: a spinner while that is undecided, then a
 * redirect or the page. When a session is interrupted the page stays mounted and the password is
 * asked beside it, so its state is kept.
 */
import { type ReactNode, Suspense } from "react";
import { Navigate, useLocation } from "react-router";
import { IS_ADMIN_HOST } from "@/core/host";
import { useAuth } from "@/core/session";
import { later, Spinner } from "@/core/ui";
import { useTypingPause } from "./sign-in/useTypingPause";

const SignInAgain = later(() => import("./sign-in/SignInAgain"));

interface RequireAuthProps {
  children: ReactNode;
  requireAdmin?: boolean;
}

export function RequireAuth({ children, requireAdmin = false }: RequireAuthProps) {
  const { user, loading, sessionVerified, isInterrupted } = useAuth();
  const location = useLocation();
  const asksForPassword = useTypingPause(isInterrupted === true);
  // The role that the browser remembers may be from before a promotion.
  const mayBePromoted = requireAdmin && user && user.role !== "admin" && !sessionVerified;
  if (loading || mayBePromoted)
    return (
      <div className="flex h-full flex-col items-center justify-center gap-3 text-muted transition-opacity delay-200 starting:opacity-0">
        <Spinner size={32} />
        加载中...
      </div>
    );
  // The address asked for travels along in the navigation state.
  if (!user) return <Navigate to="/login" replace state={{ from: location }} />;
  // The administration host has no /agent route: its catch-all would lead to the dashboard and
  // back to this check, in a loop.
  if (requireAdmin && user.role !== "admin")
    return <Navigate to={IS_ADMIN_HOST ? "/login" : "/agent"} replace />;
  return (
    <>
      {children}
      <Suspense>{asksForPassword && <SignInAgain />}</Suspense>
    </>
  );
}
