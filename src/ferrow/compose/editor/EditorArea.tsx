/*
 * Shows the text being written, blurred as long as the composer state holds a suggestion. The drag
 * handle is a separate chunk, requested when a mouse enters the text and rendered beside it once
 * it has arrived.
 */
import { type Editor, EditorContent } from "@tiptap/react";
import { type PointerEvent, useState } from "react";
import { classes } from "@/core/ui/classes";
import { useComposerState } from "../state/context";
import type { BlockHandle } from "./BlockHandle";

/** The handle's code is large and of use only to a mouse. Where it does not arrive, writing goes on without it. */
function useBlockHandle() {
  // `BlockHandle` is imported above as a type only. A plain import would pull its code into this
  // chunk.
  const [Handle, setHandle] = useState<typeof BlockHandle>();
  async function fetchHandle({ pointerType }: PointerEvent) {
    if (pointerType !== "mouse") return;
    // After a failed load `Handle` stays unset, and the next entry of the mouse asks again.
    const arrived = await import("./BlockHandle").catch(() => undefined);
    if (arrived) setHandle(() => arrived.BlockHandle);
  }
  return { Handle, fetchHandle };
}

export function EditorArea({ editor, className }: { editor: Editor; className: string }) {
  const isBlurred = useComposerState(({ suggestion }) => suggestion !== undefined);
  const { Handle, fetchHandle } = useBlockHandle();
  return (
    <>
      <EditorContent
        editor={editor}
        className={classes(
          "relative flex grow flex-col transition-[filter]",
          isBlurred && "blur-xs",
          className,
        )}
        onPointerEnter={fetchHandle}
      />
      {Handle && <Handle editor={editor} />}
    </>
  );
}
