import type { Email } from "common/mail";
import { Trash2 } from "lucide-react";
import { useEffect, useRef } from "react";
import { useNavigate } from "react-router";
import { api } from "@/core/api";
import { useAction } from "@/core/async";
import { IconButton, Spinner, useToast } from "@/core/ui";
import { ASSISTANT_PATH } from "../rules/address";
import { starLabel } from "../rules/mail-texts";
import { StarIcon } from "../StarIcon";

export function DetailActions({ mail, onStarred }: { mail: Email; onStarred(flag: 0 | 1): void }) {
  const toast = useToast();
  const navigate = useNavigate();
  const [starring, deleting] = [useAction("星标更新失败"), useAction("删除失败")];
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  const star = () =>
    starring.run(async () => {
      await api.mail.toggleStar(mail.id, !mail.is_starred);
      onStarred(mail.is_starred ? 0 : 1);
    });

  const remove = () =>
    confirm("确认删除此邮件？") &&
    deleting.run(async () => {
      await api.mail.deleteEmail(mail.id);
      toast.success("邮件已删除");
      if (isShown.current) navigate(ASSISTANT_PATH);
    });

  return (
    <>
      <IconButton label={starLabel(mail)} disabled={starring.isBusy} onClick={star}>
        {starring.isBusy ? <Spinner size={16} /> : <StarIcon isFilled={Boolean(mail.is_starred)} />}
      </IconButton>
      <IconButton label="删除" disabled={deleting.isBusy} onClick={remove}>
        <Trash2 size={16} />
      </IconButton>
    </>
  );
}
