/*
 * Builds the download of one note, either a plain text or an archive of the text, a read-me and
 * the images. The images are found first, then fetched, and only those that arrived get a new
 * place in the text.
 */
import JSZip from "jszip";
import { packArchive } from "@/core/format/packArchive";
import { fetchImages } from "./fetchImages";
import { findImages, htmlImages } from "./image-references";
import { type CloudNoteDownload, mayShowImages, plainDownload } from "./plain-download";

const MOST_IMAGES = 200;

const readMe = (name: string, externalFailures: number) =>
  [
    `请先完整解压，再打开「${name}」。\n`,
    "images 文件夹须与笔记保持在同一目录，图片无需登录即可查看。\n",
    externalFailures ? "部分外链图片未能打包，已保留原链接，查看这些图片时仍需联网。\n" : "",
  ].join("");

/** A note with its images as an archive. `html` takes the text's place when it shows an image that the text lacks. */
export async function prepareCloudNoteDownload(
  markdown: string,
  name: string,
  html?: string,
): Promise<CloudNoteDownload> {
  if (!mayShowImages(markdown) && !html) return plainDownload(markdown, name);
  const { sources, rewrite } = findImages(markdown);
  // The second call gets no `html`, so it cannot come back here.
  if (html && htmlImages(html).sources.some(({ key }) => !sources.has(key))) {
    return prepareCloudNoteDownload(html, name);
  }
  if (sources.size > MOST_IMAGES) throw new Error("笔记图片超过 200 张，请分篇下载");

  const images = await fetchImages([...sources.values()]);
  // A required image that fails makes `fetchImages` throw, so the difference counts images of
  // other sites alone: 4 sources and 3 images give 1.
  const externalFailures = sources.size - images.length;
  if (images.length === 0) return plainDownload(markdown, name, externalFailures);

  const archive = new JSZip();
  archive.file(name, rewrite(new Map(images.map(({ key, path }) => [key, path]))));
  archive.file("阅读说明.txt", readMe(name, externalFailures));
  // Formats such as PNG and JPEG are compressed already, so deflating them again would cost time
  // for little gain.
  for (const { path, bytes } of images) archive.file(path, bytes, { compression: "STORE" });
  const blob = await packArchive(archive, { compressionOptions: { level: 3 } });
  return { blob, filename: `${name.replace(/\.md$/i, "")}.zip`, imageCount: images.length, externalFailures };
}
