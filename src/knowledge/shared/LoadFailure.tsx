/*
 * Fills its place with an error message, announced as an alert, and a button that asks the caller
 * to reload.
 */
import { CloudOff } from "lucide-react";
import { Button, EmptyState } from "@/core/ui";

export const LoadFailure = ({ message, onReload }: { message: string; onReload(): void }) => (
  <div role="alert" className="h-full">
    <EmptyState
      icon={<CloudOff size={28} strokeWidth={1.5} />}
      title={message}
      action={<Button onClick={onReload}>重新加载</Button>}
    />
  </div>
);
