/*
 * Stacks the blocks of the mail settings page. They get no props from here and each loads its own
 * data, so they can be moved or removed independently.
 */
import { ShieldCheck } from "lucide-react";
import { Notice } from "@/core/ui";
import { MailAccounts } from "./accounts/MailAccounts";
import { MailAIBlock } from "./MailAIBlock";
import { MailRulesBlock } from "./rules/MailRulesBlock";

/**
 * React's lazy, used in the settings index, needs this to be the default export.
 */
export default function MailSettings() {
  return (
    <div className="flex flex-col gap-4">
      <MailAccounts />
      <Notice role="note" icon={<ShieldCheck size={16} />} title="使用服务商授权凭证，更安全">
        <p className="text-muted">
          无需填写邮箱登录密码。授权凭证会加密保存在本机服务中，并且可随时在邮箱服务商处撤销。
        </p>
      </Notice>
      <MailRulesBlock />
      <MailAIBlock />
    </div>
  );
}
