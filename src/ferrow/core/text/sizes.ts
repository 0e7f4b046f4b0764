const UNITS = ["Bytes", "KB", "MB", "GB"];

/** "1.5 KB" */
export function formatFileSize(bytes: number) {
  const unit = Math.min(Math.floor(Math.log2(Math.max(bytes, 1)) / 10), UNITS.length - 1);
  return `${Number((bytes / 1024 ** unit).toFixed(2))} ${UNITS[unit]}`;
}

/** Empty for what would read "0.00 MB". */
export function formatMegabytes(bytes: number) {
  const megabytes = (bytes / 1024 ** 2).toFixed(2);
  return megabytes === "0.00" ? "" : `${megabytes} MB`;
}
