/*
 * Lays out the whole panel for collecting forwarded WeChat content: assistants and binding, the
 * article service, the filing rules and the latest items. useWeChatCollector supplies the data and
 * the operations, and this code only chooses what to show. The first read must bring data before
 * the sections appear; from then on they are drawn from the loaded data, with an unsaved filing
 * target laid over the stored preferences.
 */
import type { WeChatCollectedItem, WeChatCollectorStatus } from "common/connectors";
import {
  Badge,
  Button,
  classes,
  FailedState,
  LoadingState,
  Notice,
  StandInNotice,
  type Tone,
} from "@/core/ui";
import { FilingFields, KnowledgeLink, PanelSection, ServiceLink } from "../panel-pieces";
import { BindingBlock } from "./BindingBlock";
import { useWeChatCollector } from "./useWeChatCollector";

const WECHAT_ITEM_STATUS_LABELS: Record<string, string> = {
  received: "处理中",
  processing: "整理中",
  collected: "已收集",
  review: "待投递",
  failed: "处理失败",
};
/**
 * The statuses left out, received and processing, give an undefined tone, so the badge gets none.
 * An unknown status gets none either and is shown by its raw name.
 */
const ITEM_TONES: Record<string, Tone> = { collected: "success", review: "accent", failed: "danger" };

const Readiness = ({ isReady, yes, no }: { isReady: boolean; yes: string; no: string }) => (
  <Badge tone={isReady ? "success" : "warning"}>{isReady ? yes : no}</Badge>
);

/**
 * Takes the status fields as direct props, which is why the caller spreads the status. The second
 * card is tinted until its assistant is configured, and its contact link appears only when there
 * is an address.
 */
const Assistants = ({ account_name, todo_assistant: todo }: WeChatCollectorStatus) => (
  <div className="grid gap-3 sm:grid-cols-2">
    <div className="space-y-1 rounded-lg border border-line p-4">
      <h4 className="font-medium">{account_name}</h4>
      <p className="text-muted text-sm">转发后进入知识整理收集箱。</p>
    </div>
    <div
      className={classes(
        "space-y-1 rounded-lg border border-line p-4",
        !todo.configured && "bg-warning-soft",
      )}
    >
      <div className="flex flex-wrap items-center gap-x-2">
        <h4 className="font-medium">{todo.account_name}</h4>
        <Readiness isReady={todo.configured} yes="已就绪" no="待配置" />
      </div>
      <p className="text-muted text-sm">转发后直接创建待办，标题、链接和原文保留在任务中。</p>
      {todo.contact_url && (
        <div className="pt-1">
          <ServiceLink to={todo.contact_url}>添加待办助手</ServiceLink>
        </div>
      )}
    </div>
  </div>
);

/**
 * The title is the first non-empty one of draft title, source title and preview, with a fixed text
 * as the last resort. An error takes the place of the second line and is not truncated, so it can
 * be read in full; a preview is cut to one line.
 */
const RecentItem = ({ item }: { item: WeChatCollectedItem }) => (
  <li className="flex items-center gap-3 py-2">
    <div className="min-w-0 flex-1">
      <p className="truncate">
        {item.draft_title || item.source_title || item.source_preview || "微信转发内容"}
      </p>
      <p className={classes("text-sm", item.error ? "text-danger" : "truncate text-muted")}>
        {item.error || item.source_preview || item.created_at}
      </p>
    </div>
    <Badge tone={ITEM_TONES[item.status]}>{WECHAT_ITEM_STATUS_LABELS[item.status] ?? item.status}</Badge>
  </li>
);

export function WeChatCollectorPanel() {
  const collector = useWeChatCollector();
  // editedTarget is undefined until the user changes a filing field. Until then the fields below
  // show status.preferences, and after a change they show the edit.
  const { load, editedTarget, editTarget, isBusy, busyWith, refresh, saveRules } = collector;
  // Asks for missing data as well as an error, so a later failed read does not replace a panel
  // that still has something to show.
  if (load.error && !load.data) return <FailedState message={load.error} onRetry={load.reload} />;
  // Reached with neither data nor an error, which means that the first read is still under way.
  if (!load.data) return <LoadingState label="正在读取企业微信收集状态…" />;
  const { status, meta, recent, articleService } = load.data;
  // The filing fields fall back on these preferences for their target and cannot be drawn without
  // them.
  if (!status.preferences) return null;

  return (
    <div className="space-y-5">
      <StandInNotice label="企业微信" status={status} />
      <PanelSection
        title="企业微信 · 个人微信转发收集"
        badge={<Readiness isReady={status.configured} yes="服务已就绪" no="等待服务器配置" />}
        text="只需使用微信原生“转发”，两个助手收到后自动处理：发给知识助手进入待审核，发给待办助手直接进入待办收件箱。"
      >
        {status.channel === "wecom_archive" && <Assistants {...status} />}
        <BindingBlock status={status} collector={collector} />
      </PanelSection>
      <PanelSection
        title="公众号正文读取服务"
        badge={<Readiness isReady={articleService.available} yes="直链提取可用" no="服务不可用" />}
        text="收到个人微信转发的公开文章链接后直接提取正文，不需要公众号账号、后台登录或扫码。"
        actions={<Button onClick={refresh}>检查状态</Button>}
      >
        {articleService.available ? (
          <Notice tone="success" title="公开文章直链提取已就绪">
            <p>不会读取或保存公众号后台账号、Cookie 或登录凭据。</p>
            <p>如果旧资料显示“公众号正文未采集成功”，请在知识整理中点击“重新提取”。</p>
          </Notice>
        ) : (
          <Notice>{articleService.error || "公众号正文服务未启动。请联系管理员部署或恢复服务。"}</Notice>
        )}
      </PanelSection>
      <PanelSection
        title="资料审核规则"
        text="微信内容先保留原文；在知识整理中先提炼卡片，准备入库时再选择知识库并确认写入方案。"
      >
        <div className="flex flex-wrap items-end justify-end gap-3">
          <FilingFields meta={meta} target={editedTarget ?? status.preferences} onChange={editTarget} />
          <Button busy={busyWith === "save"} disabled={isBusy} onClick={saveRules}>
            保存规则
          </Button>
        </div>
      </PanelSection>
      <PanelSection
        title="最近收集"
        text="Kelvadore小助手收到转发后，可以在这里检查提取和投递状态。"
        actions={
          <>
            <Button onClick={refresh}>刷新</Button>
            <KnowledgeLink />
          </>
        }
      >
        {recent.length === 0 ? (
          <p className="py-6 text-center text-faint text-sm">还没有从微信收集内容</p>
        ) : (
          <ul className="divide-y divide-line">
            {recent.map((item) => (
              <RecentItem key={item.id} item={item} />
            ))}
          </ul>
        )}
      </PanelSection>
    </div>
  );
}
