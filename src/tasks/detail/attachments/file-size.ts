/**
 * Formats a byte count: 300 reads "1 KB", 1,572,864 reads "1.5 MB".
 */
const KILOBYTE = 1024;
const MEGABYTE = KILOBYTE * 1024;

export const fileSize = (bytes: number) =>
  bytes < MEGABYTE
    ? `${Math.max(1, Math.round(bytes / KILOBYTE))} KB`
    : `${(bytes / MEGABYTE).toFixed(1)} MB`;
