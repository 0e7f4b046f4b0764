// Dates come from `@/core/format/dates`, so that their library stays out of the start-up bundle.
export { copyText } from "./copyText";
export { downloadBlob, downloadText } from "./download";
export { readAsDataUrl } from "./readAsDataUrl";
export { fileSize, megabytes } from "./sizes";
