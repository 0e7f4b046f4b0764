/*
 * Two small building blocks for the editor's sections: a foldable block made of native details,
 * and a search input that reacts to Enter.
 */
import { ChevronRight } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { isComposing, TextInput } from "@/core/ui";

export const FoldedSection = (props: { summary: string; note?: string; children: ReactNode }) => (
  <details className="group border-line border-t">
    <summary className="flex h-11 list-none items-center gap-1.5 font-medium text-sm [&::-webkit-details-marker]:hidden">
      <ChevronRight size={14} className="text-faint transition-transform group-open:rotate-90" />
      {props.summary}
      <span className="font-normal text-faint text-xs">{props.note}</span>
    </summary>
    <div className="flex flex-col gap-2 pb-4">{props.children}</div>
  </details>
);

/**
 * The caller's props are spread first, so the length limit and key handler here win over them. An
 * Enter that merely confirms a word in an input method starts no search.
 */
export const QueryField = ({ onEnter, ...rest }: ComponentProps<"input"> & { onEnter(): void }) => (
  <TextInput
    {...rest}
    maxLength={200}
    enterKeyHint="search"
    onKeyDown={(event) => event.key === "Enter" && !isComposing(event.nativeEvent) && onEnter()}
  />
);
