import type { ComponentProps } from "react";
import { useFocusThrough } from "./modal-focus";

/** A form that closes its sheet once it is stored. Until then nothing can be typed, for that would go with it. */
export function SheetForm({ busy, children, ...form }: ComponentProps<"form"> & { busy: boolean }) {
  useFocusThrough(busy);
  return (
    <form {...form}>
      <fieldset disabled={busy} className="contents">
        {children}
      </fieldset>
    </form>
  );
}
