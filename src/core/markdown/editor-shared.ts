export type LineSpacing = "compact" | "standard" | "relaxed";

export const LINE_SPACING: Record<LineSpacing, number> = { compact: 1.5, standard: 1.9, relaxed: 2.3 };

const IMAGE_TYPES: Record<string, string> = {
  png: "image/png",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  gif: "image/gif",
  webp: "image/webp",
  avif: "image/avif",
};

const extensionOf = (name: string) => /\.([a-z\d]+)$/i.exec(name)?.[1]?.toLowerCase() ?? "";

export const isImageFile = (file: File | null | undefined): file is File =>
  !!file && (file.type.startsWith("image/") || extensionOf(file.name) in IMAGE_TYPES);

/** Gives a file the image type that its name tells, where the system left it out. */
export function normaliseImageFile(file: File): File {
  if (file.type.startsWith("image/")) return file;
  const extension = extensionOf(file.name);
  const type = IMAGE_TYPES[extension];
  return type ? new File([file], file.name || `clipboard.${extension}`, { type }) : file;
}

/** Whether copied HTML is text. Office programs put a picture of it on the clipboard as well. */
export const isCopiedText = (html: string) =>
  Boolean(new DOMParser().parseFromString(html, "text/html").body.textContent?.trim());

/** The image that a paste or a drop carries. */
export function pickPastedImage(transfer: DataTransfer): File | undefined {
  const listed = [...transfer.files].find(isImageFile);
  if (listed) return normaliseImageFile(listed);
  const item = [...transfer.items].find(
    (entry) => entry.kind === "file" && (entry.type.startsWith("image/") || isImageFile(entry.getAsFile())),
  );
  const file = item?.getAsFile();
  return isImageFile(file) ? normaliseImageFile(file) : undefined;
}

/** The first image on the system's clipboard, for pastes that only mention one. */
export async function readClipboardImage(): Promise<File | undefined> {
  try {
    for (const item of await navigator.clipboard.read()) {
      const type = item.types.find((name) => name.startsWith("image/"));
      const content = type && (await item.getType(type));
      if (content && content.size > 0) {
        return new File([content], `clipboard-image.${type.split("/")[1] || "png"}`, { type });
      }
    }
  } catch {
    // Refused or empty: there is no image to be had.
  }
  return undefined;
}
