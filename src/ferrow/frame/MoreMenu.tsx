/*
 * Renders the menu that leads to the assistant, syncs mailboxes and opens the settings. `unified`
 * decides whether a sync asks for all accounts or not, and words its label to match. The answer to
 * a sync comes back through `useSync`, which refreshes the cached queries and reports the outcome
 * as a toast.
 */
import { useMutation, useQueryClient } from "@tanstack/react-query";
import { Ellipsis, RefreshCw, Settings, Sparkles } from "lucide-react";
import { useLocation, useNavigate } from "react-router";
import { toast } from "sonner";
import { readAddressKey } from "../core/address";
import { Button } from "../core/kit/Button";
import { DropdownMenu } from "../core/kit/menus";
import { tellHost, useRpc } from "../core/rpc";

/**
 * Asks the host first. When `tellHost` gives a falsy result, the whole page is loaded anew at the
 * fallback address, past the router.
 */
function openHostAssistant() {
  if (!tellHost({ type: "mail.navigate", destination: "assistant" }))
    location.assign("/login#/mail/assistant");
}

/**
 * `accountCount` serves only the wording of the result; which mailboxes are synced is set by the
 * input of the mutation.
 */
function useSync(accountCount: number) {
  const queryClient = useQueryClient();
  return useMutation(
    useRpc().mail.retryMailboxSync.mutationOptions({
      // A request that succeeds can still name mailboxes that failed. When three accounts are
      // synced together, two failed ids give an error that counts 2 and adds that the others are
      // done; three failed ids leave that addition out.
      onSuccess({ failedConnectionIds = [] }, input) {
        // Runs after a partial failure too, as the other mailboxes may have new mail. It is not
        // awaited, so the item stops spinning before the views have loaded again.
        queryClient.invalidateQueries();
        const failed = failedConnectionIds.length;
        const others = failed < accountCount ? "；其他邮箱已同步" : "";
        if (failed > 0) toast.error(`${failed} 个邮箱同步失败，可在连接设置中检查${others}`);
        else toast.success(input?.allAccounts ? "全部邮箱已同步" : "邮箱已同步");
      },
      // Here the request itself failed: nothing is invalidated, and an empty message gives way to
      // a general one.
      onError: ({ message }) => toast.error(message || "同步失败"),
    }),
  );
}

export function MoreMenu({ accountCount, unified }: { accountCount: number; unified: boolean }) {
  const navigate = useNavigate();
  const { pathname } = useLocation();
  const { mutate: sync, isPending } = useSync(accountCount);
  const syncText = unified ? "同步全部邮箱" : "同步邮箱";

  /** Their way back leads to this folder again, and not to all mailboxes. */
  function openSettings() {
    // Within the settings the pathname would be a settings page, so a `from` already in the
    // address wins. From "/mail/sent" the link ends in "?from=%2Fmail%2Fsent".
    const from = readAddressKey("from") ?? pathname;
    navigate(`/settings/general?from=${encodeURIComponent(from)}`);
  }

  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger asChild>
        <Button
          variant="ghost"
          size="xs"
          aria-label="更多邮箱操作"
          title="邮件 AI 助手、同步与设置"
          className="px-2 max-md:w-11"
        >
          <Ellipsis />
          <span className="max-md:hidden">更多</span>
        </Button>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="end">
        <DropdownMenu.Item title="分类、翻译与待办提取" onSelect={openHostAssistant}>
          <Sparkles />
          邮件 AI 助手
        </DropdownMenu.Item>
        {accountCount > 0 && (
          <DropdownMenu.Item
            title={syncText}
            disabled={isPending}
            onSelect={() => sync({ allAccounts: unified })}
          >
            <RefreshCw className={isPending ? "animate-spin" : undefined} />
            {syncText}
          </DropdownMenu.Item>
        )}
        <DropdownMenu.Item onSelect={openSettings}>
          <Settings />
          邮箱设置
        </DropdownMenu.Item>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}
