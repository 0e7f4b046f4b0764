import { useEffect, useLayoutEffect, useRef } from "react";
import { useLocation } from "react-router";
import { caretToEnd } from "@/core/ui";

/** On a phone the keyboard would cover the conversation. */
export const mayTakeFocus = () => matchMedia("(pointer: fine) and (min-width: 768px)").matches;

/** A field as high as its text, with the caret at its end and, where nothing speaks against it, the focus. */
export function useMessageField(text: string) {
  const field = useRef<HTMLTextAreaElement>(null);
  // Another one also where 新建对话 is pressed on a page that is new already.
  const { key } = useLocation();
  useLayoutEffect(() => {
    if (!field.current) return;
    field.current.style.height = "";
    if (text) field.current.style.height = `${field.current.scrollHeight}px`;
  }, [text]);
  useLayoutEffect(() => caretToEnd(field.current), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every way that leads here ends in the field
  useEffect(() => {
    // An update waits while a field has the focus.
    if (!document.activeElement?.closest("input, textarea, [role=dialog]") && mayTakeFocus())
      field.current?.focus();
  }, [key]);
  return field;
}
