import { useQuery } from "@tanstack/react-query";
import type { LabelColor } from "common/webmail";
import { useMemo } from "react";
import { setAddressKeys, useAddressKey } from "../address";
import { useRpc } from "../rpc";
import { HOUR } from "./ages";

export const labelColorPalette: LabelColor[] = [
  { textColor: "#FFFFFF", backgroundColor: "#202020" },
  { textColor: "#D1F0D9", backgroundColor: "#12341D" },
  { textColor: "#FDECCE", backgroundColor: "#413111" },
  { textColor: "#FDD9DF", backgroundColor: "#411D23" },
  { textColor: "#D8E6FD", backgroundColor: "#1C2A41" },
  { textColor: "#E8DEFD", backgroundColor: "#2C2341" },
];

export const labelsByAccountQueryKey = (connectionId: string) => [["labels", "byAccount"], { connectionId }];

const CATEGORY_LABELS = [
  "important",
  "promotions",
  "personal",
  "updates",
  "work",
  "forums",
  "notes",
  "starred",
];

/** "CATEGORY_UPDATES" gives "updates". */
export const plainLabelName = (name: string) => name.toLowerCase().replace(/^category_/, "");
export const isCategoryLabel = (name: string) => CATEGORY_LABELS.includes(plainLabelName(name));

export function useLabels() {
  const { data, error, refetch } = useQuery(
    useRpc().labels.list.queryOptions(undefined, { staleTime: HOUR }),
  );
  const userLabels = useMemo(() => data?.filter(({ type }) => type === "user") ?? [], [data]);
  return { data, error, refetch, userLabels };
}

export const useLabelsByIds = (ids: string[]) => ({
  labels: useLabels().userLabels.filter(({ id }) => ids.includes(id)),
});

const setLabels = (ids: string[]) => setAddressKeys({ labels: ids.join(",") || null });

export function useLabelsParam() {
  const text = useAddressKey("labels");
  const labels = useMemo(() => (text ? text.split(",").map((id) => id.trim()) : []), [text]);
  return { labels, setLabels };
}
