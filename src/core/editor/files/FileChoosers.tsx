/*
 * Renders two hidden file inputs and gives the session a chooseFile function that clicks one of
 * them, so that a command can open the system's dialog without holding a ref itself. The chosen
 * file goes to the insert function of its input, which runs on without being awaited.
 */
import { type ChangeEvent, useEffect, useRef } from "react";
import type { EditorSession } from "../session";
import { insertAttachment, insertImage } from "./uploads";

/** The system's file choosers behind the commands that insert a file. */
export function FileChoosers({ session }: { session: EditorSession }) {
  const image = useRef<HTMLInputElement>(null);
  const file = useRef<HTMLInputElement>(null);
  useEffect(() => {
    session.chooseFile = (kind) => (kind === "image" ? image : file).current?.click();
  }, [session]);

  const choose =
    (insert: typeof insertImage | typeof insertAttachment) => (event: ChangeEvent<HTMLInputElement>) => {
      // The file is taken out first, because resetting the value empties the input's list.
      void insert(session, event.target.files?.[0]);
      // The same file can be chosen again.
      event.target.value = "";
    };
  return (
    <>
      <input
        ref={image}
        type="file"
        accept="image/*"
        hidden
        aria-label="选择图片"
        onChange={choose(insertImage)}
      />
      <input ref={file} type="file" hidden aria-label="选择文件" onChange={choose(insertAttachment)} />
    </>
  );
}
