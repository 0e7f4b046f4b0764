/*
 * Lists the user's labels of one account with their counts, and offers to create more. One query
 * loads both, arrangeLabels makes nodes of them, and LabelTreeItem draws each node. Creating a
 * label invalidates that same query, so the list is never patched by hand.
 */
import { useQuery, useQueryClient } from "@tanstack/react-query";
import type { LabelCount, MailConnection } from "common/webmail";
import { Plus } from "lucide-react";
import { toast } from "sonner";
import { MINUTE } from "../../core/data/ages";
import { labelsByAccountQueryKey } from "../../core/data/labels";
import { Button, IconButton } from "../../core/kit/Button";
import { SidebarHeading } from "../../core/kit/sidebar";
import { rpcClient } from "../../core/rpc";
import { useMailAccounts } from "../../frame/accounts";
import { LabelDialog, type LabelFormValues } from "./LabelDialog";
import { LabelTreeItem } from "./LabelTreeItem";
import { arrangeLabels, nodeKey } from "./label-tree";

/** Labels can do without new counts: the known ones then stay. */
async function loadLabels(connectionId: string, signal: AbortSignal, known: LabelCount[] = []) {
  // A failed count is replaced by the known ones, which are empty on the first load. A failed list
  // of labels rejects the whole load.
  const [labels, counts] = await Promise.all([
    rpcClient.labels.list.query({ connectionId }, { signal }),
    rpcClient.mail.count.query({ connectionId }, { signal }).catch(() => known),
  ]);
  return { labels: labels.filter(({ type }) => type === "user"), counts };
}

type Labels = Awaited<ReturnType<typeof loadLabels>>;

/** Every call names the account, which need not be the active one. */
export function AccountLabelsSection({ account }: { account: MailConnection }) {
  const queryClient = useQueryClient();
  const busy = useMailAccounts()?.busy;
  const queryKey = labelsByAccountQueryKey(account.id);
  const { data, isError, refetch } = useQuery({
    queryKey,
    // The cached counts are looked up when the fetch runs, not when the component renders, so the
    // fallback is the latest result.
    queryFn: ({ signal }) =>
      loadLabels(account.id, signal, queryClient.getQueryData<Labels>(queryKey)?.counts),
    staleTime: MINUTE,
  });

  // The error is thrown again after the toast because LabelDialog stays open only if this rejects.
  async function create(values: LabelFormValues) {
    try {
      await rpcClient.labels.create.mutate({ ...values, connectionId: account.id });
    } catch (error) {
      toast.error(error instanceof Error ? error.message : "标签创建失败");
      throw error;
    }
    // Waits for the list to be fetched again, so the dialog closes when the new label can already
    // be seen.
    await queryClient.invalidateQueries({ queryKey });
    toast.success("标签已创建");
  }

  // Data goes before an error: if a later fetch fails, the old list stays. The message and its
  // retry button appear only while nothing has been loaded.
  return (
    <section aria-label={`${account.email} 标签`} className="mt-1">
      <div className="flex items-center justify-between">
        <SidebarHeading>标签</SidebarHeading>
        <LabelDialog
          description={account.email}
          onSubmit={create}
          trigger={
            <IconButton label={`为 ${account.email} 添加标签`} disabled={busy} className="h-6">
              <Plus className="size-3.5" />
            </IconButton>
          }
        />
      </div>
      {data ? (
        arrangeLabels(data.labels, data.counts, account.providerId).map((node) => (
          <LabelTreeItem key={nodeKey(node)} node={node} account={account} />
        ))
      ) : (
        <p role="status" className="flex h-8 items-center gap-1 px-2 text-faint text-xs">
          {isError ? "标签加载失败 " : "正在读取…"}
          {isError && (
            <Button variant="link" size="xs" className="px-1 text-xs" onClick={() => refetch()}>
              重试
            </Button>
          )}
        </p>
      )}
    </section>
  );
}
