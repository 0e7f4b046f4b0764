import { ArrowLeft, Copy } from "lucide-react";
import { type ComponentType, Suspense, useLayoutEffect, useRef } from "react";
import { useNavigate, useSearchParams } from "react-router";
import { useAction } from "@/core/async";
import { Button, IconButton, LoadingState, useToast } from "@/core/ui";
import { FeishuSettings, MailSettings } from "@/settings";
import { sectionAddress } from "../rules/address";
import { DouyinCollectorPanel } from "./DouyinCollectorPanel";
import { copyConnectorDiagnostics } from "./diagnostics";
import { ServiceCard } from "./ServiceCard";
import {
  CONNECTOR_SERVICES,
  type ConnectorService,
  type ConnectorServiceKey,
  serviceAddress,
} from "./services";
import { WeReadConnectionPanel } from "./WeReadConnectionPanel";
import { WeChatCollectorPanel } from "./wechat/WeChatCollectorPanel";

const PANELS: Record<ConnectorServiceKey, ComponentType> = {
  feishu: FeishuSettings,
  wechat_collector: WeChatCollectorPanel,
  douyin_favorites: DouyinCollectorPanel,
  reading: WeReadConnectionPanel,
  mail: MailSettings,
};

function ConnectorServicePanel({ service }: { service: ConnectorServiceKey }) {
  const Panel = PANELS[service];
  return (
    <Suspense fallback={<LoadingState />}>
      <Panel />
    </Suspense>
  );
}

function SelectedService({ service: { key, label, icon: Icon } }: { service: ConnectorService }) {
  const navigate = useNavigate();
  const header = useRef<HTMLElement>(null);
  // The card that led here may have stood far down the page.
  useLayoutEffect(() => {
    header.current?.scrollIntoView({ block: "nearest" });
  }, []);

  return (
    <div className="max-w-2xl space-y-4">
      <header ref={header} className="-ml-2 flex scroll-mt-40 items-center gap-2">
        <IconButton label="返回全部连接" onClick={() => navigate(sectionAddress("connectors"))}>
          <ArrowLeft size={18} />
        </IconButton>
        <Icon size={18} strokeWidth={1.75} className="text-accent" />
        <h2 className="font-semibold text-xl">{label}</h2>
      </header>
      <ConnectorServicePanel service={key} />
    </div>
  );
}

function DiagnosticsBar() {
  const toast = useToast();
  const { run, isBusy } = useAction("诊断摘要复制失败");
  async function copy() {
    await copyConnectorDiagnostics();
    toast.success("安全诊断摘要已复制，不包含凭据和内容数据");
  }

  return (
    <div className="flex items-center gap-4 rounded-lg bg-panel px-4 py-3">
      <div className="min-w-0 flex-1">
        <h2 className="font-medium">连接诊断</h2>
        <p className="text-muted text-sm">遇到连接问题时，复制不含凭据和内容的状态摘要。</p>
      </div>
      <Button icon={<Copy size={14} />} busy={isBusy} onClick={() => run(copy)}>
        复制诊断
      </Button>
    </div>
  );
}

export function ConnectorServiceHub() {
  const navigate = useNavigate();
  const [query] = useSearchParams();
  const selected = CONNECTOR_SERVICES.find(({ key }) => key === query.get("service"));
  if (selected) return <SelectedService key={selected.key} service={selected} />;

  return (
    <div className="@container space-y-4">
      <div className="grid @2xl:grid-cols-3 @md:grid-cols-2 items-start gap-3">
        {CONNECTOR_SERVICES.map((service) => (
          <ServiceCard
            key={service.key}
            service={service}
            onSelect={() => navigate(serviceAddress(service.key))}
          />
        ))}
      </div>
      <DiagnosticsBar />
      <p className="text-faint text-xs">
        安全原则：最小权限、账号隔离；凭据不出现在诊断摘要，外发邮件和敏感 AI 操作需要确认。
      </p>
    </div>
  );
}
