import { toast } from "sonner";
import { createLatest } from "@/core/async/createLatest";
import { compressImages, type ImageCompressionLevel, imageSaving, isImage } from "../files/compressing";
import { serializeAttachments } from "../files/serializing";
import type { ComposerStore, Edit } from "./composer-state";

/** As text they grow by a third, and a save of 64 MB is refused. */
const MOST_MEGABYTES = 45;

function fits(files: File[], level: ImageCompressionLevel) {
  const counted = files.filter((file) => level === "original" || !isImage(file));
  const bytes = counted.reduce((sum, { size }) => sum + size, 0);
  if (bytes <= MOST_MEGABYTES * 2 ** 20) return true;
  toast.error(`Attachments can't exceed ${MOST_MEGABYTES} MB in total`);
  return false;
}

/** A file is attached at once, as it was picked; its compressed form takes its place when that is ready. */
export function createAttachments(
  { getState }: ComposerStore,
  edit: Edit,
  usualLevel: () => ImageCompressionLevel,
) {
  const latest = createLatest();
  let compressing = Promise.resolve();

  async function compress(tells: boolean) {
    const isLatest = latest.begin();
    const { pickedFiles, compression = usualLevel() } = getState();
    const sent = await compressImages(pickedFiles, { quality: compression, maxWidth: 1920, maxHeight: 1080 });
    if (!isLatest()) return;
    edit({ attachments: sent });
    const saving = imageSaving(pickedFiles, sent);
    if (tells && Number(saving) > 0.1) toast.success(`Images compressed: ${saving}% smaller`);
    // Read ahead for a page that leaves before the next save. A failure shows in that save.
    serializeAttachments(sent).catch(() => {});
  }

  return {
    /** False when they are too large. */
    add(files: File[]) {
      const { pickedFiles, attachments, compression = usualLevel() } = getState();
      if (!fits([...pickedFiles, ...files], compression)) return false;
      edit({ pickedFiles: [...pickedFiles, ...files], attachments: [...attachments, ...files] });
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
    whenCompressed: () => compressing,
  };
}
