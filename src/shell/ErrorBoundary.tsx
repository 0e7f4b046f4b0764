import { Component, type ErrorInfo, type ReactNode } from "react";
import { serverAnswers } from "@/core/host";
import { reloadPage } from "@/core/updates/reloadPage";
import { clearRecoveryMarkers, consumeRecoveryBudget, recoveryKey } from "./recovery/budget";
import { isChunkLoadError, makeErrorId, toError } from "./recovery/errors";
import { FailedPage, RecoveringPage } from "./recovery/pages";
import { reportError } from "./recovery/report";

const STABLE_AFTER_MS = 15_000;
const RELOAD_DELAY_MS = 700;
/** A reload that the user refused, to save something, leaves the page as it is. */
const RELOAD_REFUSED_AFTER_MS = 10_000;
const RELOADS = { asset: 2, render: 1 };

interface ErrorBoundaryState {
  hasError: boolean;
  recovering: boolean;
  /** The reload waits for a server that is away. */
  waiting?: boolean;
  error?: Error;
  errorId?: string;
}

/**
 * Stands in for a tree that failed. It loads the page again by itself, since the usual cause is a file that the
 * newest build no longer has; when that does not help it offers ways out.
 */
export class ErrorBoundary extends Component<{ children: ReactNode }, ErrorBoundaryState> {
  /** One page has several boundaries, and an error in any of them makes the load unstable. */
  private static pageHasFailed = false;

  override state: ErrorBoundaryState = { hasError: false, recovering: false };
  private stableTimer?: number;
  private recoveryTimer?: number;

  static getDerivedStateFromError = (value: unknown): ErrorBoundaryState => ({
    hasError: true,
    recovering: false,
    error: toError(value),
  });

  override componentDidMount() {
    this.stableTimer = window.setTimeout(() => {
      if (!ErrorBoundary.pageHasFailed) clearRecoveryMarkers();
    }, STABLE_AFTER_MS);
  }

  override componentDidCatch(value: unknown, { componentStack }: ErrorInfo) {
    ErrorBoundary.pageHasFailed = true;
    const error = toError(value);
    const errorId = makeErrorId();
    console.error(`[ErrorBoundary:${errorId}]`, error, componentStack);
    this.setState({ errorId });
    reportError(errorId, error, componentStack ?? "");

    const kind = isChunkLoadError(error) ? "asset" : "render";
    if (consumeRecoveryBudget(recoveryKey(kind), RELOADS[kind])) this.scheduleRecovery(RELOAD_DELAY_MS);
  }

  override componentWillUnmount() {
    clearTimeout(this.stableTimer);
    clearTimeout(this.recoveryTimer);
  }

  async scheduleRecovery(delay: number, fragment?: string) {
    this.setState({ recovering: true });
    // Loaded from a server that is away, the page would give way to the browser's own error.
    await serverAnswers(() => this.setState({ waiting: true }));
    this.setState({ waiting: false });
    clearTimeout(this.recoveryTimer);
    this.recoveryTimer = window.setTimeout(() => {
      reloadPage("_recover", fragment);
      this.recoveryTimer = window.setTimeout(
        () => this.setState({ recovering: false }),
        RELOAD_REFUSED_AFTER_MS,
      );
    }, delay);
  }

  handleRetry = () => this.scheduleRecovery(0);
  handleGoAgent = () => this.scheduleRecovery(0, "#/agent");

  override render() {
    const { hasError, recovering, waiting, error, errorId } = this.state;
    if (!hasError) return this.props.children;
    if (recovering) return <RecoveringPage waiting={waiting} />;
    return (
      <FailedPage error={error} errorId={errorId} onRetry={this.handleRetry} onGoAgent={this.handleGoAgent} />
    );
  }
}
