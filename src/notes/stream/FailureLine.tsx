/*
 * Shows a failure message in a danger notice with a retry.
 */
import { Notice } from "@/core/ui";

export const FailureLine = ({ message, onRetry }: { message: string; onRetry(): void }) => (
  <Notice tone="danger" className="my-3" onRetry={onRetry}>
    {message}
  </Notice>
);
