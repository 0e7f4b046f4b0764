import type { Anniversary } from "common/anniversaries";
import { useEffect, useRef } from "react";
import { useSearchParams } from "react-router";
import { useToast } from "@/core/ui";

/** Opens the record that the address names, once; not over an editor that was opened while the records were awaited. */
export function useLinkedAnniversary(
  records: Anniversary[] | undefined,
  isEditing: boolean,
  open: (record: Anniversary) => void,
) {
  const id = Number(useSearchParams()[0].get("anniversary"));
  const handled = useRef(0);
  const isAwaited = useRef(false);
  const toast = useToast();
  useEffect(() => {
    if (!Number.isInteger(id) || id < 1 || id === handled.current) return;
    const isLate = isAwaited.current;
    isAwaited.current = !records;
    if (!records) return;
    handled.current = id;
    if (isLate && isEditing) return;
    const record = records.find((each) => each.id === id);
    if (record) open(record);
    else toast.error("引用的纪念日已不可用");
  });
}
