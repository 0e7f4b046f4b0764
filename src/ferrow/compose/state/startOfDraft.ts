import type { MailDraft } from "common/webmail";
import { filesOfDraft } from "../files/attached-file";
import { toRecipient } from "../reply-rules/addresses";
import type { ComposerStart } from "./createComposer";

export const startOfDraft = (draft: MailDraft): ComposerStart => ({
  draftId: draft.id,
  readAt: Number(draft.rawMessage.internalDate),
  fromEmail: toRecipient(draft.fromEmail).email,
  to: draft.to,
  cc: draft.cc,
  bcc: draft.bcc,
  subject: draft.subject,
  message: draft.content,
  attachments: filesOfDraft(draft),
  compression: draft.compression,
});
