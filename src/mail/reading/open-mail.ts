import type { Email } from "common/mail";
import { useEffect, useEffectEvent } from "react";
import { api, fresh } from "@/core/api";
import { useLoad } from "@/core/async";

/** One whole mail. The answer for a mail that was left never shows. */
export const useEmail = (id: number) =>
  useLoad(id, () => fresh(() => api.mail.getEmail(id)), { failure: "邮件加载失败" });

/** Showing a mail reads it. The user asked for no such change, so its failure is not told. */
export function useMarkRead(mail: Email, onMarked?: () => void) {
  const mark = useEffectEvent((id: number) => {
    if (!mail.is_read) api.mail.markRead(id, true).then(onMarked, () => {});
  });
  useEffect(() => mark(mail.id), [mail.id]);
}
