import type { ImageCompressionLevel } from "common/webmail-settings";
import { toast } from "sonner";
import { createLatest } from "@/core/async/createLatest";
import { type AttachedFile, hasArrived, upload } from "../files/attached-file";
import { compressImages, imageSaving, isImage } from "../files/compressing";
import type { ComposerStore, Edit } from "./composer-state";

const MOST_MEGABYTES = 45;

function fits(files: AttachedFile[], level: ImageCompressionLevel) {
  const counted = files.filter((file) => level === "original" || !isImage(file));
  const bytes = counted.reduce((sum, { size }) => sum + size, 0);
  if (bytes <= MOST_MEGABYTES * 2 ** 20) return true;
  toast.error(`Attachments can't exceed ${MOST_MEGABYTES} MB in total`);
  return false;
}

/**
 * A file is attached at once, as it was picked; its compressed form takes its place when that is ready, and is uploaded.
 * Drafts and mails only name it.
 */
export function createAttachments(
  { getState, setState }: ComposerStore,
  edit: Edit,
  usualLevel: () => ImageCompressionLevel,
) {
  const latest = createLatest();
  let compressing = Promise.resolve();
  let isCompressing = false;

  async function sendFile(file: AttachedFile) {
    if (hasArrived(file)) return;
    const othersFailed = () => getState().failedFiles.filter((other) => other !== file);
    setState({ failedFiles: othersFailed() });
    const isThere = await upload(file);
    if (!getState().attachments.includes(file)) return;
    const others = othersFailed();
    // Only now can a save take it along.
    if (isThere) edit({ failedFiles: others });
    else setState({ failedFiles: [...others, file] });
  }
  /** Those that have failed too. */
  const sendFiles = () => Promise.all(getState().attachments.map(sendFile));

  async function compress(tells: boolean) {
    const isLatest = latest.begin();
    isCompressing = true;
    const { pickedFiles, compression = usualLevel() } = getState();
    const sent = await compressImages(pickedFiles, { quality: compression, maxWidth: 1920, maxHeight: 1080 });
    if (!isLatest()) return;
    isCompressing = false;
    edit({ attachments: sent });
    sendFiles();
    const saving = imageSaving(pickedFiles, sent);
    if (tells && Number(saving) > 0.1) toast.success(`Images compressed: ${saving}% smaller`);
  }

  return {
    /** False when they are too large, or the mail is on its way without them. */
    add(files: File[]) {
      if (getState().isSending) return false;
      const { pickedFiles, attachments, compression = usualLevel() } = getState();
      if (!fits([...pickedFiles, ...files], compression)) return false;
      // The draft and a reopened reply know the level too, so another setting changes nothing about them.
      edit({ compression, pickedFiles: [...pickedFiles, ...files], attachments: [...attachments, ...files] });
      compressing = compress(true);
      return true;
    },
    remove(position: number) {
      const { pickedFiles, attachments } = getState();
      edit({
        pickedFiles: pickedFiles.toSpliced(position, 1),
        attachments: attachments.toSpliced(position, 1),
      });
      compressing = compress(false);
    },
    setLevel(compression: ImageCompressionLevel) {
      if (!fits(getState().pickedFiles, compression)) return;
      edit({ compression });
      compressing = compress(true);
    },
    /** With each save, which takes along what has arrived. */
    sendFailed: () => void (isCompressing || sendFiles()),
    /** Until every file has arrived, or has failed once more. */
    async whenSent() {
      await compressing;
      await sendFiles();
    },
  };
}
