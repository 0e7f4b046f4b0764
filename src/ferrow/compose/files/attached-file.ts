import { newId } from "common/new-id";
import type { MailDraft, SerializedAttachment } from "common/webmail";
import type { ImageCompressionLevel } from "common/webmail-settings";
import { fetchFile, fileAddress, sendFile } from "../../core/rpc/files";

/** A file of a draft, whose bytes are on the server alone. */
export interface DraftFile extends Pick<File, "name" | "type" | "size" | "lastModified"> {
  key: string;
  /** The level that a picture was compressed at. Once more would only make it worse. */
  compression?: ImageCompressionLevel;
}

export type AttachedFile = File | DraftFile;

interface Upload {
  key: string;
  beganAt: number;
  state: "running" | "arrived" | "failed";
  /** Whether it has arrived. */
  end: Promise<boolean>;
}

/** The server keeps for a day what no draft holds. */
const GOOD_FOR_MS = 12 * 3600_000;

const uploads = new WeakMap<File, Upload>();

const isStored = (file: AttachedFile): file is DraftFile => "key" in file;

function uploadOf(file: File) {
  const upload = uploads.get(file);
  return upload && Date.now() - upload.beganAt < GOOD_FOR_MS ? upload : undefined;
}

function begin(file: File, key: string): Upload {
  const upload: Upload = {
    key,
    beganAt: Date.now(),
    state: "running",
    end: sendFile(`uploads/${key}?size=${file.size}`, file).then(
      () => {
        upload.state = "arrived";
        return true;
      },
      (error) => {
        console.error("Failed to upload", file.name, error);
        upload.state = "failed";
        return false;
      },
    ),
  };
  uploads.set(file, upload);
  return upload;
}

/** Sends a file once, and one that has failed again. Gives whether it has arrived. */
export function upload(file: AttachedFile): Promise<boolean> {
  if (isStored(file)) return Promise.resolve(true);
  const known = uploadOf(file);
  return known && known.state !== "failed" ? known.end : begin(file, known?.key ?? newId()).end;
}

export const hasArrived = (file: AttachedFile) => isStored(file) || uploadOf(file)?.state === "arrived";

const keyOf = (file: AttachedFile) => (isStored(file) ? file.key : uploadOf(file)?.key);

const serialize = ({ name, type, size, lastModified }: AttachedFile, key: string): SerializedAttachment => ({
  name,
  type,
  size,
  lastModified,
  key,
});

/** How a request names files, also those that are still on their way. */
export const serializeBegun = (files: AttachedFile[]) =>
  files.flatMap((file) => {
    const key = keyOf(file);
    return key ? [serialize(file, key)] : [];
  });

/** Those that have not arrived. One that has not begun has a key that the server will not know. */
export const serializeAwaited = (files: AttachedFile[]) =>
  files.filter((file) => !hasArrived(file)).map((file) => serialize(file, keyOf(file) ?? newId()));

/** Rejects while one of them cannot be sent. */
export async function serializeAttachments(files: AttachedFile[]) {
  const arrived = await Promise.all(files.map(upload));
  const missing = files.find((_, index) => !arrived[index]);
  if (missing) throw new Error(`Couldn't upload ${missing.name}`);
  return serializeBegun(files);
}

export const filesOfDraft = ({ attachments, compression }: MailDraft): DraftFile[] =>
  attachments.map(({ filename, mimeType, size, key }) => ({
    name: filename,
    type: mimeType,
    size,
    lastModified: 0,
    key,
    compression,
  }));

export async function withBytes(file: AttachedFile): Promise<File> {
  if (!isStored(file)) return file;
  const { name, type, lastModified, key } = file;
  return new File([await fetchFile(`uploads/${key}`)], name, { type, lastModified });
}

/** For an image element. Gives what releases it. */
export function addressOf(file: AttachedFile): [address: string, release: () => void] {
  if (isStored(file)) return [fileAddress(`uploads/${file.key}`), () => {}];
  const address = URL.createObjectURL(file);
  return [address, () => URL.revokeObjectURL(address)];
}
