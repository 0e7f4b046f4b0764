import type { Anniversary } from "common/anniversaries";
import { useEffect, useRef } from "react";
import { useSearchParams } from "react-router";
import { useToast } from "@/core/ui";

/** Opens the record that the address names, once. */
export function useLinkedAnniversary(
  records: Anniversary[] | undefined,
  open: (record: Anniversary) => void,
) {
  const id = Number(useSearchParams()[0].get("anniversary"));
  const handled = useRef(0);
  const toast = useToast();
  useEffect(() => {
    if (!records || !Number.isInteger(id) || id < 1 || id === handled.current) return;
    handled.current = id;
    const record = records.find((each) => each.id === id);
    if (record) open(record);
    else toast.error("引用的纪念日已不可用");
  });
}
