/*
 * Lays out a brand header, the form given as children and a link to the sister page in one
 * scrolling column. Position and height come from CSS variables, with the top edge and the full
 * dynamic height as fallbacks. The narrow-screen rules that react to an open keyboard hide the
 * logo and the subtitle and shrink the gaps, which leaves the room to the fields.
 */
import { Info } from "lucide-react";
import type { ReactNode } from "react";
import { Link } from "react-router";
import { AppBrandIcon, useMobileViewportVars } from "@/core/ui";

interface SignInFrameProps {
  title: string;
  subtitle: string;
  /** Shown on the local test deployment alone. */
  testNotice: string;
  children: ReactNode;
  otherPage: { question: string; link: string; to: string };
}

/**
 * Host and port must both match: `localhost` with the same port does not count. Read once on
 * loading the module, as neither changes without a new page load.
 */
const IS_TEST_DEPLOYMENT = location.hostname === "127.0.0.1" && location.port === "59602";

/**
 * The page around the user's sign-in and registration forms. It hangs from the top, so that the fields stay where
 * they are when an error appears, and closes ranks while a phone's keyboard is open.
 */
export function SignInFrame(props: SignInFrameProps) {
  const { title, subtitle, testNotice, children, otherPage } = props;
  useMobileViewportVars();
  // The top padding is half the height less 340px, but at least 24px: a window 900px high gives
  // 110px, one of 640px would give -20px and gets 24px.
  return (
    <div className="fixed inset-x-0 top-[var(--mobile-viewport-top,0px)] h-[var(--mobile-viewport-height,100dvh)] overflow-y-auto bg-panel max-md:bg-page">
      <main className="mx-auto max-w-[440px] px-6 pt-[max(24px,50dvh-340px)] pb-6 max-md:in-data-[mobile-keyboard-open=true]:py-4">
        <div className="border-line md:rounded-xl md:border md:bg-raised md:px-10 md:py-10">
          <header className="mb-8 flex flex-col items-center text-center max-md:in-data-[mobile-keyboard-open=true]:mb-3">
            <AppBrandIcon
              width={64}
              height={64}
              className="mb-5 max-md:in-data-[mobile-keyboard-open=true]:hidden"
            />
            <h1 className="font-semibold text-2xl text-ink">{title}</h1>
            <p className="mt-1 text-base text-muted max-md:in-data-[mobile-keyboard-open=true]:hidden">
              {subtitle}
            </p>
          </header>
          {IS_TEST_DEPLOYMENT && (
            <p
              role="status"
              className="mb-6 flex gap-2 rounded-md bg-accent-soft px-3 py-2 text-muted text-sm"
            >
              <Info size={16} className="mt-0.5 shrink-0 text-accent" />
              {testNotice}
            </p>
          )}
          {children}
          <p className="mt-6 text-center text-base text-muted">
            {otherPage.question}
            <Link
              to={otherPage.to}
              className="ml-1 rounded-sm font-medium text-accent hover:underline max-md:inline-flex max-md:min-h-11 max-md:items-center max-md:px-1"
            >
              {otherPage.link}
            </Link>
          </p>
        </div>
      </main>
    </div>
  );
}
