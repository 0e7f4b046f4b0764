import type JSZip from "jszip";

/** The format knows no time zones, and the library writes the time of Greenwich: the files would be hours old. */
export function packArchive(archive: JSZip, options: Omit<JSZip.JSZipGeneratorOptions<"blob">, "type">) {
  for (const entry of Object.values(archive.files))
    entry.date = new Date(+entry.date - entry.date.getTimezoneOffset() * 60_000);
  return archive.generateAsync({ type: "blob", compression: "DEFLATE", ...options });
}
