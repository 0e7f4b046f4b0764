/*
 * Shows the threads of several mailboxes as one list, with a toolbar above and a bar below for
 * mailboxes that failed. The address names the folder and the open thread, while the search state
 * gives the text; both folder and text go into the query. Its threads feed the rows and the
 * reader's navigation alike, and both open a thread through the same handler, which switches the
 * mailbox first where that is needed.
 */
import { useAddressKey } from "../../core/address";
import { unifiedFolders, unifiedListTitles } from "../../core/folders";
import { Button } from "../../core/kit/Button";
import { Failed } from "../../core/kit/states";
import { useSearchValue } from "../../core/search/search-state";
import { messages } from "../../locales";
import { EmptyList, MailListSkeleton, SYNCING_TEXT } from "../list/list-states";
import { MailboxTroubleBar } from "../list/MailboxTroubleBar";
import { MailListToolbar } from "../list/MailListToolbar";
import { useReaderNavigation } from "../list/useReaderNavigation";
import { VirtualThreadList } from "../list/VirtualThreadList";
import { UnifiedThreadRow } from "./UnifiedThreadRow";
import { useOpenAcrossMailboxes } from "./useOpenAcrossMailboxes";
import { useUnifiedInbox } from "./useUnifiedInbox";

const RESERVE_ROWS = 10;

const SEARCH_HELP = (
  <>
    <p>搜索支持发件人、主题与附件筛选</p>
    <p className="text-faint text-xs">例如 from:zhang@example.com、subject:订单、has:attachment</p>
  </>
);

export function UnifiedMailList() {
  const asked = useAddressKey("folder");
  // The address can hold anything, so an id that is not among the unified folders, or none at all,
  // falls back to "inbox".
  const folder = unifiedFolders.find(({ id }) => id === asked)?.id ?? "inbox";
  const [{ value: search }] = useSearchValue();
  const { query, threads, connections, pendingCount, failedMailboxes, loadMore } = useUnifiedInbox(
    search,
    folder,
  );
  // In these folders the row is given the address of the mailbox that holds the thread, looked up
  // by its connectionId.
  const isOwnMail = folder === "sent" || folder === "draft";
  const { open, openingId } = useOpenAcrossMailboxes(folder);
  const openId = useAddressKey("threadId");
  // Gets the same threads and the same open as the list below, so stepping through mails from the
  // reader crosses mailboxes just as a click does.
  useReaderNavigation({ threads, openId, open });

  function emptyStatus() {
    // The order matters: while a mailbox is still syncing, an empty list proves nothing yet. With
    // one mailbox pending and two failed, the syncing text is shown; the failure text follows once
    // none is pending.
    if (pendingCount > 0) return SYNCING_TEXT;
    if (failedMailboxes.length > 0) return "部分邮箱连接失败，请检查邮箱连接设置";
    return search ? "没有符合条件的邮件" : "此文件夹暂无邮件";
  }

  function body() {
    if (query.isPending) return <MailListSkeleton />;
    // A failed refetch keeps the pages already loaded, so the error takes the place of the list
    // only when there are no threads to show.
    if (query.isError && threads.length === 0)
      return (
        <Failed>
          <span className="mb-3 block">
            {query.error.message || messages["common.unifiedInbox.loadFailed"]()}
          </span>
          <Button variant="outline" size="xs" onClick={() => query.refetch()}>
            {messages["common.unifiedInbox.retry"]()}
          </Button>
        </Failed>
      );
    // The key remounts the list when folder or search changes, so no scroll position or other
    // state of the old list carries over. An empty list with a further page shows the skeleton,
    // since threads may still come; the empty text waits until no page is left.
    return (
      <VirtualThreadList
        key={[folder, search].join()}
        threads={threads}
        revealedId={openId}
        reserve={RESERVE_ROWS}
        loadMore={loadMore}
        isSettled={!query.isFetching && !query.isError}
        empty={query.hasNextPage ? <MailListSkeleton /> : <EmptyList status={emptyStatus()} />}
      >
        {(thread) => (
          <UnifiedThreadRow
            thread={thread}
            ownAddress={
              isOwnMail ? connections.find(({ id }) => id === thread.connectionId)?.email : undefined
            }
            isOpen={thread.id === openId}
            isOpening={thread.id === openingId}
            onOpen={open}
          />
        )}
      </VirtualThreadList>
    );
  }

  return (
    <div className="flex h-full flex-col">
      <MailListToolbar
        title={unifiedListTitles[folder] ?? ""}
        filters={SEARCH_HELP}
        actions={
          pendingCount > 0 && (
            <span role="status" className="min-w-0 truncate text-faint text-xs max-md:sr-only">
              正在同步 {pendingCount} 个邮箱，已有邮件可查看…
            </span>
          )
        }
      />
      <div className="min-h-0 flex-1">{body()}</div>
      {failedMailboxes.length > 0 && (
        <MailboxTroubleBar
          text={`${failedMailboxes.length} 个邮箱连接异常`}
          mailboxes={failedMailboxes.map(({ email }) => email).join(", ")}
        />
      )}
    </div>
  );
}
