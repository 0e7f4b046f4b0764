import { once } from "node:events";
import busboy from "busboy";

interface FormFile {
  name: string;
  type: string;
  bytes: Buffer<ArrayBuffer>;
}

/** Browsers write quotes and line breaks in a name as these codes, and every other sign as it is. */
const decodeName = (name = "") => name.replace(/%(?:0A|0D|22)/gi, decodeURIComponent);

/**
 * The files and texts of a multipart form, by the names of their fields. The platform's own parser copies a file
 * several times in one go, which would hold up the server.
 */
export async function readForm(body: Buffer<ArrayBuffer>, contentType = "") {
  const files = new Map<string, FormFile>();
  const texts = new Map<string, string>();
  const headers = { "content-type": contentType };
  const parser = busboy({ headers, defParamCharset: "utf8", preservePath: true });
  parser.on("field", (field, text) => texts.set(field, text));
  parser.on("file", (field, content, { filename, mimeType }) => {
    const pieces: Buffer[] = [];
    content.on("data", (piece: Buffer) => pieces.push(piece));
    // A form that is cut off fails as a whole.
    content.on("error", () => {});
    content.on("end", () => {
      files.set(field, { name: decodeName(filename), type: mimeType, bytes: Buffer.concat(pieces) });
    });
  });
  parser.end(body);
  await once(parser, "close");
  return { files, texts };
}
