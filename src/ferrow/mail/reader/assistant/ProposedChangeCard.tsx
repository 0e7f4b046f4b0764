import { useMutation } from "@tanstack/react-query";
import type { ProposedChange } from "common/webmail";
import { Check } from "lucide-react";
import { Button } from "../../../core/kit/Button";
import { useRpc } from "../../../core/rpc";

/** The assistant changes nothing by itself: this button does. */
export function ProposedChangeCard({ change: { title, details, call } }: { change: ProposedChange }) {
  const { mutate, isPending, isSuccess, error } = useMutation(useRpc().ai.applyChange.mutationOptions());
  return (
    <section
      aria-label={title}
      className="wrap-anywhere rounded-lg border border-line-strong bg-page p-3 text-sm"
    >
      <h3 className="font-medium">{title}</h3>
      {details.length > 0 && <p className="mt-1 whitespace-pre-wrap text-muted">{details.join("\n")}</p>}
      <div className="mt-2 flex min-h-8 items-center justify-between gap-3">
        {isSuccess ? (
          <p role="status" className="flex items-center gap-1 text-success">
            <Check className="size-4" />
            已执行
          </p>
        ) : (
          <>
            <p role={error ? "alert" : undefined} className={error ? "text-danger" : "text-faint"}>
              {error?.message ?? "尚未执行"}
            </p>
            <Button size="xs" disabled={isPending} onClick={() => mutate(call)}>
              确认执行
            </Button>
          </>
        )}
      </div>
    </section>
  );
}
