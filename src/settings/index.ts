/*
 * Loads both settings pages on first render and passes on the release notes.
 */
import { lazy } from "react";

export { RELEASE_NOTES } from "common/release-notes";

export const FeishuSettings = lazy(() => import("./feishu/FeishuSettings"));
export const MailSettings = lazy(() => import("./mail/MailSettings"));
