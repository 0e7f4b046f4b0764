/*
 * Asks the server for the vault's status and shows either an entry card or the vault itself in a
 * frame. The frame needs two things: an address from the status and the user's press on the card.
 * A reconnect raises the attempt number, which starts a new load. Closing takes the frame away but
 * keeps the status, so the card is ready to open it again.
 */
import type { VaultStatus } from "common/vault";
import { ExternalLink, KeyRound } from "lucide-react";
import { useState } from "react";
import { request } from "@/core/api";
import { useLoad } from "@/core/async";
import { Button, PageHeaderAction } from "@/core/ui";
import { VaultEntry } from "./VaultEntry";
import { VaultFrame } from "./VaultFrame";
import { VaultIntroduction } from "./VaultIntroduction";

/**
 * Asks past the browser's HTTP cache, so that a reconnect can learn of a change.
 */
const askStatus = () => request<VaultStatus>("/passwords/status", { cache: "no-store" });

export default function PasswordsPage() {
  // Each attempt is a load of its own, which starts without the last one's status.
  const [attempt, setAttempt] = useState(0);
  const { data: status, isLoading, error } = useLoad(attempt, askStatus, { failure: "密码管理暂时无法连接" });
  // Set by the press on the card; a ready address alone does not bring in the vault.
  const [isOpen, setOpen] = useState(false);
  // Empty unless the status says available, so an address that comes with `available: false`
  // yields neither the frame nor the link to a separate window.
  const url = status?.available ? status.url : "";
  // Needs a definite answer: `available: false` and no address. Without a status the comparison is
  // `undefined === false`, which fails, so once loading has ended the card says "unavailable" and
  // offers another try. The same goes for `available: false` with an address.
  const hasNone = status?.available === false && !status.url;

  return (
    <section aria-label="密码管理" className="flex h-full flex-col">
      <header className="flex h-12 shrink-0 items-center gap-2 border-line border-b px-4 max-md:hidden">
        <KeyRound size={16} className="text-accent" />
        <h1 className="font-semibold text-lg">密码管理</h1>
        <p className="flex-1 text-faint text-xs">重要的账号，妥善收藏</p>
        <PageHeaderAction>
          {isOpen && (
            <Button kind="quiet" title="关闭页面，不会退出密码库账号" onClick={() => setOpen(false)}>
              关闭密码库
            </Button>
          )}
          {url && (
            <a
              href={url}
              target="_blank"
              rel="noopener noreferrer"
              className="flex h-8 items-center gap-1.5 whitespace-nowrap rounded-md px-2 font-medium text-muted text-sm hover:bg-hover hover:text-ink max-md:h-11"
            >
              <ExternalLink size={14} />
              独立窗口
            </a>
          )}
        </PageHeaderAction>
      </header>
      {isOpen && url ? (
        <VaultFrame key={url} url={url} />
      ) : (
        <div className="flex min-h-0 flex-1 overflow-y-auto">
          <div className="m-auto grid w-full max-w-4xl items-center gap-6 p-5 min-[700px]:grid-cols-2 min-[700px]:gap-10">
            <VaultIntroduction />
            <VaultEntry
              state={isLoading ? "loading" : url ? "ready" : hasNone ? "none" : "unavailable"}
              error={error}
              registrationMode={status?.registrationMode}
              open={() => setOpen(true)}
              reconnect={() => setAttempt(attempt + 1)}
            />
          </div>
        </div>
      )}
    </section>
  );
}
