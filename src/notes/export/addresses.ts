import { appUrl } from "@/core/host";

/** In a file on disk only whole addresses lead anywhere. */
export const wholeAddress = (path: string) => new URL(path, document.baseURI).href;

/** Opens a note in the application. */
export const noteAddress = (noteId: number | string) => wholeAddress(appUrl(`/#/notes?note=${noteId}`));
