/*
 * Lays out the mail assistant: folders, list and preview side by side on a wide screen, and the
 * list with a filter card on smaller ones. The provider around the page holds the state that the
 * panes, the warning and the dialogs share through the store. The dialogs and the context menu are
 * mounted at every width and don't depend on which panes are shown.
 */
import { ArrowLeft, ListFilter, Sparkles, TriangleAlert } from "lucide-react";
import { useRef } from "react";
import { useNavigate } from "react-router";
import { useAuth } from "@/core/session";
import { Button, Notice, PageHeaderAction, useIsMobile, useIsWide } from "@/core/ui";
import { AggregateRuleDialog } from "./aggregates/AggregateRuleDialog";
import { MailContextMenu } from "./aggregates/MailContextMenu";
import { MailComposeDialog } from "./compose/MailComposeDialog";
import { FolderPane } from "./folders/FolderPane";
import { ListPane } from "./list/ListPane";
import { ProcessButton } from "./mailbox-buttons";
import { FilterCard } from "./narrow/FilterCard";
import { NarrowHeader } from "./narrow/NarrowHeader";
import { MailPreviewPane } from "./preview/MailPreviewPane";
import { MailProvider, useMail, useMailStore } from "./state/MailProvider";
import { usePageKeys } from "./usePageKeys";

/**
 * The key ties the provider to the user: when another one signs in, it is mounted anew and no
 * state of the former is kept.
 */
export default function MailInboxPage() {
  return (
    <MailProvider key={useAuth().user?.id}>
      <Frame />
    </MailProvider>
  );
}

function Frame() {
  // Gives three layouts. A phone gets neither the strip nor the narrow header, a middle width gets
  // both, and a wide screen swaps header, filter card and footer for the two side panes.
  const [isPhone, isWide] = [useIsMobile(), useIsWide()];
  const searchField = useRef<HTMLInputElement>(null);
  // The ref reaches the search field only where the folder pane is shown; elsewhere it stays null.
  usePageKeys(searchField);
  // A phone has no room to keep all the bars above the list: there they scroll away with it.
  return (
    <div className="flex min-h-full flex-col md:h-full">
      <TopStrip />
      {!isPhone && !isWide && <NarrowHeader />}
      <LoadWarning />
      {!isWide && <FilterCard />}
      <div data-testid="mail-three-pane-layout" className="flex flex-1 md:min-h-0 md:overflow-hidden">
        {isWide && <FolderPane searchField={searchField} />}
        <ListPane />
        {isWide && <MailPreviewPane />}
      </div>
      {!isWide && <NarrowFooter />}
      <Compose />
      <MailContextMenu />
      <AggregateRuleDialog />
    </div>
  );
}

/** On a phone the workspace's bar has its title and its buttons. */
function TopStrip() {
  const navigate = useNavigate();
  return (
    <header className="flex h-12 shrink-0 items-center gap-2 border-line border-b pr-2 pl-4 max-md:hidden">
      <Sparkles size={16} className="text-accent" />
      <h1 className="font-semibold text-lg">邮箱 AI 助手</h1>
      <p className="flex-1 text-faint text-xs">分类、聚合、翻译与待办提取</p>
      <PageHeaderAction>
        <ProcessButton className="md:hidden" />
        <Button kind="quiet" size="sm" icon={<ArrowLeft size={14} />} onClick={() => navigate("/mail/inbox")}>
          返回邮箱
        </Button>
      </PageHeaderAction>
    </header>
  );
}

function LoadWarning() {
  const store = useMailStore();
  // The warning stands above the list and does not replace it, so mails already loaded stay in
  // reach.
  const error = useMail((state) => state.loadError);
  if (!error) return null;
  return (
    <Notice
      tone="warning"
      icon={<TriangleAlert size={16} />}
      className="rounded-none max-md:sticky max-md:top-0 max-md:z-20 max-md:h-11 max-md:py-3 md:px-4"
      onRetry={store.loadFirstPage}
    >
      <p className="truncate">{error}</p>
    </Notice>
  );
}

const NarrowFooter = () => (
  <footer className="flex h-8 shrink-0 items-center gap-1 border-line px-3 text-faint text-xs max-md:pr-20 md:border-t md:px-4">
    <span className="mr-auto">最近 100 封</span>
    <ListFilter size={12} />
    筛选即时生效
  </footer>
);

function Compose() {
  const store = useMailStore();
  // Null means that nobody is writing. Closing sets it back to null, which unmounts the dialog;
  // the letter is handed in from the store and not held by the dialog alone.
  const compose = useMail((state) => state.compose);
  const accounts = useMail((state) => state.accounts);
  if (!compose) return null;
  return (
    <MailComposeDialog
      accounts={accounts}
      letter={store.letter}
      initialAccountId={compose.accountId}
      onClose={() => store.setState({ compose: null })}
    />
  );
}
