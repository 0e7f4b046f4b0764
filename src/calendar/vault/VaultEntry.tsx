/*
 * Turns a connection state into a card with a message, a marker and one button, which either opens
 * the vault or tries the connection again. The parent works out the state and carries out both
 * actions; nothing is stored here. Where the state is "none", the button and the help for first
 * use are left out.
 */
import type { VaultStatus } from "common/vault";
import { LockOpen, RefreshCw } from "lucide-react";
import { Button, classes, Spinner } from "@/core/ui";

interface VaultEntryProps {
  /** "none" where the server knows of no vault: asking it again changes nothing. */
  state: "loading" | "ready" | "unavailable" | "none";
  /**
   * Shown in the "unavailable" state alone; an empty text gives way to the message that the
   * service is being prepared.
   */
  error: string;
  /**
   * May be missing, as before a status has come. "closed" replaces the steps for registering, and
   * any other value, a missing one included, shows them. "direct" and "email" add a line of their
   * own once the vault is ready.
   */
  registrationMode?: VaultStatus["registrationMode"];
  open(): void;
  /**
   * Not reachable while loading, since the button is disabled then: a second attempt cannot start
   * from here before the first has ended.
   */
  reconnect(): void;
}

/** The card that says whether the vault can be reached, and leads into it. */
export function VaultEntry({ state, error, registrationMode, open, reconnect }: VaultEntryProps) {
  // Ready and loading are announced as `status`, which waits for a pause in speech; the other two
  // states as `alert`, which is spoken at once.
  const isReady = state === "ready";
  const isLoading = state === "loading";
  // Looked up by `state`, so a state added to the props needs its message here too.
  const connection = {
    loading: "正在连接密码库…",
    ready: "密码库已连接",
    unavailable: error || "密码管理服务正在准备，暂时还不能保存密码。",
    none: "还没有设置密码库，暂时不能保存密码。管理员可以在启动服务时用 VAULT_URL 指定一个。",
  }[state];
  return (
    <div>
      <div className="flex flex-col gap-4 rounded-xl border border-line bg-raised p-6">
        <div>
          <h2 className="font-semibold text-xl">你的独立密码库</h2>
          <p className="text-muted text-sm">使用密码库账号与主密码登录。</p>
        </div>
        <p role={isReady || isLoading ? "status" : "alert"} className="flex items-center gap-2 text-sm">
          {isLoading ? (
            <Spinner size={14} />
          ) : (
            <span
              className={classes("size-2 shrink-0 rounded-full", isReady ? "bg-success" : "bg-warning")}
            />
          )}
          {connection}
        </p>
        {state !== "none" && (
          <Button
            kind="primary"
            size="lg"
            icon={isReady ? <LockOpen size={16} /> : <RefreshCw size={16} />}
            disabled={isLoading}
            onClick={isReady ? open : reconnect}
          >
            {isReady ? "打开密码库" : isLoading ? "正在连接…" : "重新连接"}
          </Button>
        )}
        <p className="text-faint text-xs">主密码独立于Kelvadore登录密码，请妥善保管。</p>
        {state !== "none" && (
          <details className="border-line border-t pt-1 text-muted text-sm [&>p]:mt-1">
            <summary className="py-3 text-ink">第一次使用？</summary>
            <p>
              {registrationMode === "closed"
                ? "当前暂未开放注册，请使用已有密码库账号登录。"
                : "打开密码库，选择“创建账户”，填写邮箱并设置主密码。"}
            </p>
            {isReady && registrationMode === "direct" && (
              <p>无需收取验证邮件。邮箱仅作登录名，不验证邮箱归属。</p>
            )}
            {isReady && registrationMode === "email" && <p>按照页面提示，完成邮箱验证。</p>}
            <p>主密码用于解密密码库。忘记后，管理员也无法直接帮你找回。</p>
          </details>
        )}
      </div>
      <p className="mt-3 text-center text-faint text-xs">基于 Bitwarden · Kelvadore自托管</p>
    </div>
  );
}
