import { WEREAD_CODE_PREFIX } from "common/reading";

const CODE = new RegExp(`${WEREAD_CODE_PREFIX}[^\\s"'<>]+`);

/** The first code in whatever was pasted, or the empty text. */
export const extractWeReadAuthCode = (text: string) => CODE.exec(text)?.[0] ?? "";
