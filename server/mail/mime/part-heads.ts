/** What the head of a mail or of one of its parts says, as latin1 text. */

export const headerPattern = (name: string) => new RegExp(`^${name}:(.*(?:\\r?\\n[ \\t].*)*)`, "im");

export const CONTENT_TYPE = headerPattern("content-type");
export const TRANSFER_ENCODING = headerPattern("content-transfer-encoding");
export const DISPOSITION = headerPattern("content-disposition");
export const CONTENT_ID = headerPattern("content-id");
export const CONTENT_LOCATION = headerPattern("content-location");

export const isInline = (head: string) => /^inline|^$/i.test(DISPOSITION.exec(head)?.[1]?.trim() ?? "");

/** Of a multipart's type. */
export function boundaryOf(type: string) {
  const [, quoted, bare] = /boundary\s*=\s*(?:"([^"]{1,200})"|([^\s;"]{1,200}))/i.exec(type) ?? [];
  return quoted ?? bare;
}
