/*
 * Fills the space of content that failed to load with the reason and a button that calls
 * `onRetry`.
 */
import { CloudOff } from "lucide-react";
import { Button, EmptyState } from "@/core/ui";

export const LoadFailure = ({ title, error, onRetry }: { title: string; error: string; onRetry(): void }) => (
  <EmptyState
    icon={<CloudOff size={28} strokeWidth={1.5} />}
    title={title}
    action={<Button onClick={onRetry}>重新加载</Button>}
  >
    {error}
  </EmptyState>
);
