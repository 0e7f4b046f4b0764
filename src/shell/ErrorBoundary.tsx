import { TriangleAlert } from "lucide-react";
import { Component, type ErrorInfo, type ReactNode } from "react";
import { Button } from "@/core/ui";

interface ErrorBoundaryState {
  error?: unknown;
  hasError: boolean;
}

/** Shows a way out in place of a tree that failed to render. */
export class ErrorBoundary extends Component<{ children: ReactNode }, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { hasError: false };

  static getDerivedStateFromError = (error: unknown): ErrorBoundaryState => ({ hasError: true, error });

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    console.error("[ErrorBoundary]", error, componentStack);
  }

  override render() {
    const { hasError, error } = this.state;
    if (!hasError) return this.props.children;
    return (
      <div role="alert" className="flex h-full flex-col items-center justify-center gap-3 p-6 text-center">
        <TriangleAlert size={28} strokeWidth={1.5} className="text-warning" />
        <h1 className="font-semibold text-xl">页面暂时无法打开</h1>
        <p className="max-w-md text-muted text-sm">重新加载会获取最新页面，不需要退出软件。</p>
        <Button kind="primary" className="mt-1" onClick={() => window.location.reload()}>
          重新加载
        </Button>
        <details className="mt-2 max-w-md text-faint text-xs">
          <summary>错误详情</summary>
          <pre className="mt-2 whitespace-pre-wrap break-all text-left">
            {error instanceof Error ? error.message : String(error)}
          </pre>
        </details>
      </div>
    );
  }
}
