/*
 * Makes picture attachments smaller by drawing them on a canvas and encoding them again, and tells
 * how much that saved. compressImages sends each picture through compressOnce, which remembers the
 * result by file and options; compressImage does the work, with the size from fittedSize. Other
 * files, and pictures that fail, come out as the same object that went in.
 */
import type { ImageCompressionLevel } from "common/webmail-settings";
import { type AttachedFile, withBytes } from "./attached-file";

export interface ImageCompressionOptions {
  quality: ImageCompressionLevel;
  maxWidth: number;
  maxHeight: number;
}

/**
 * There is no entry for "original", which compressImage returns before it looks here.
 */
const QUALITIES = { low: 0.6, medium: 0.8 };

export const isImage = ({ type }: AttachedFile) => type.startsWith("image/");

/** The shorter side, in pixels, at which the text of a long screenshot can still be read. */
const READABLE = 480;

export function fittedSize(width: number, height: number, { maxWidth, maxHeight }: ImageCompressionOptions) {
  const fitting = Math.min(maxWidth / width, maxHeight / height);
  // With both limits at 1000, 4000×3000 gets the factor 0.25 and becomes 1000×750. A screenshot of
  // 1000×5000 would fit at 0.2, but 480 / 1000 wins, and it becomes 480×2400, beyond the limit on
  // purpose. The outer minimum keeps small pictures from being enlarged.
  const factor = Math.min(1, Math.max(fitting, READABLE / Math.min(width, height)));
  return { width: Math.round(width * factor), height: Math.round(height * factor) };
}

function decode(file: File) {
  const address = URL.createObjectURL(file);
  return new Promise<HTMLImageElement>((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error("Failed to load image"));
    // The address has to last until the picture has loaded or failed; finally releases it in both
    // cases.
    image.src = address;
  }).finally(() => URL.revokeObjectURL(address));
}

async function compressImage(picked: AttachedFile, options: ImageCompressionOptions) {
  const isReady = "compression" in picked && picked.compression === options.quality;
  // Returning before withBytes spares the download of a draft's file that needs no work.
  if (isReady || options.quality === "original") return picked;
  const quality = QUALITIES[options.quality];
  const file = await withBytes(picked);
  const image = await decode(file);
  const canvas = Object.assign(
    document.createElement("canvas"),
    fittedSize(image.width, image.height, options),
  );
  const context = canvas.getContext("2d");
  if (!context) throw new Error("Failed to get canvas 2D context");
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  const encoded = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, file.type, quality));
  if (!encoded) throw new Error("Failed to compress image");
  // A browser that cannot write GIF or SVG gives a PNG instead.
  if (encoded.type !== file.type) return picked;
  return new File([encoded], file.name, { type: file.type, lastModified: file.lastModified });
}

/** What has been compressed was uploaded too, so it stays one file. */
const compressed = new WeakMap<AttachedFile, Map<string, Promise<AttachedFile>>>();

function compressOnce(file: AttachedFile, options: ImageCompressionOptions) {
  const known = compressed.get(file) ?? new Map<string, Promise<AttachedFile>>();
  compressed.set(file, known);
  // Each mix of level and limits has its own result.
  const kind = JSON.stringify(options);
  const result =
    known.get(kind) ??
    compressImage(file, options).catch((error) => {
      console.warn("Failed to compress", file.name, error);
      // Forgets the failure so that a later call tries again. The handler runs asynchronously,
      // thus after the set below, which could otherwise put the entry back.
      known.delete(kind);
      return file;
    });
  // Keeps the promise, not the finished file, so calls made meanwhile share one run.
  known.set(kind, result);
  return result;
}

/** A picture that cannot be compressed stays as it is. */
export const compressImages = (files: AttachedFile[], options: ImageCompressionOptions) =>
  Promise.all(files.map((file) => (isImage(file) ? compressOnce(file, options) : file)));

/** In percent of the pictures' size, with one decimal. */
export function imageSaving(picked: AttachedFile[], sent: AttachedFile[]) {
  const sizeOf = (files: AttachedFile[]) => files.filter(isImage).reduce((sum, { size }) => sum + size, 0);
  const [before, after] = [sizeOf(picked), sizeOf(sent)];
  // From 2000 to 1500 bytes gives "25.0". Growth gives "0.0", and so does a list without pictures,
  // which would otherwise divide by zero.
  return (before > after ? (100 * (before - after)) / before : 0).toFixed(1);
}
