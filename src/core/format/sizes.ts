const KILOBYTE = 1024;
const MEGABYTE = KILOBYTE * 1024;

/** Always in megabytes, as the size of an update is told: "0.4 MB". */
export const megabytes = (bytes: number) => `${(bytes / MEGABYTE).toFixed(1)} MB`;

/** "12 KB" or "3.4 MB". */
export const fileSize = (bytes: number) =>
  bytes < MEGABYTE ? `${Math.max(1, Math.round(bytes / KILOBYTE))} KB` : megabytes(bytes);
