import type { Editor } from "@tiptap/core";
import { Image } from "@tiptap/extension-image";
import type { EditorView } from "@tiptap/pm/view";
import { newId } from "common/new-id";
import { toast } from "sonner";
import { caretAfterPicture, leavePicture } from "@/core/caretAfterPicture";
import { heldPictureSource, holdCopiedPictures, readdressPictures } from "@/core/copied-pictures";
import { readAsDataUrl } from "@/core/format/readAsDataUrl";
import { fileAddress, isFileAddress, sendFile } from "../../core/rpc/files";
import { INLINE_IMAGE_TYPES } from "../files/file-texts";

/** A draft may quote a stranger's mail: its remote pictures stay in the text, and are fetched only where allowed. */
export const textPictures = (showsRemoteImages: () => boolean) =>
  Image.extend({
    addNodeView:
      () =>
      ({ node: { attrs } }) => {
        const dom = document.createElement("img");
        dom.alt = attrs.alt || "Image";
        for (const name of ["title", "width", "height"]) if (attrs[name]) dom.setAttribute(name, attrs[name]);
        const held = heldPictureSource(attrs.src);
        const isOwn = held || /^data:/.test(attrs.src ?? "") || isFileAddress(attrs.src ?? "");
        if (isOwn || showsRemoteImages()) dom.src = held ?? attrs.src;
        return { dom };
      },
    addProseMirrorPlugins: () => [caretAfterPicture()],
  }).configure({ allowBase64: true });

const tellUnreadable = () => void toast.error("Failed to load image");

/** Until now its bytes stood in the text, and went along with every save. */
async function uploadPicture(view: EditorView, file: File, source: string) {
  if (!INLINE_IMAGE_TYPES.includes(file.type)) return;
  const path = `uploads/${newId()}.${file.type.replace("image/", "")}`;
  try {
    await sendFile(`${path}?size=${file.size}`, file);
    readdressPictures(view, source, fileAddress(path));
  } catch (error) {
    // It stays in the text, and goes as it always did.
    console.warn("Failed to upload", file.name, error);
  }
}

export async function insertImages(editor: Editor, files: File[], position: number) {
  const sources = await Promise.all(files.map(readAsDataUrl)).catch(tellUnreadable);
  if (!sources || editor.isDestroyed) return;
  const pictures = sources.map((src) => ({ type: "image", attrs: { src } }));
  editor
    .chain()
    .insertContentAt(Math.min(position, editor.state.doc.content.size), pictures)
    .command(({ tr }) => Boolean(leavePicture(tr)))
    .focus()
    .run();
  for (const [index, file] of files.entries()) uploadPicture(editor.view, file, sources[index] ?? "");
}

/** The recipient could not open a picture where its writer sees it. */
export const takeCopiedPictures = (html: string, view: EditorView) =>
  holdCopiedPictures(html, view, {
    isAtHome: isFileAddress,
    async keep(picture) {
      const source = await readAsDataUrl(picture);
      uploadPicture(view, picture, source);
      return source;
    },
    onUnreadable: tellUnreadable,
  });
