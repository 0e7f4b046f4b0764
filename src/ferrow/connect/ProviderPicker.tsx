import type { MailProviderPreset } from "common/mail-presets";
import { Server } from "lucide-react";
import { Tabs } from "radix-ui";
import type { ReactNode } from "react";
import { classes } from "@/core/ui/classes";
import { useIsMobile } from "@/core/ui/viewport";
import { Button } from "../core/kit/Button";
import { Input } from "../core/kit/controls";
import type { ProviderChoice } from "./ConnectSteps";
import { searchPresets } from "./connect-rules";

const GROUPS = [
  { id: "personal", title: "常用邮箱" },
  { id: "business", title: "企业与工作邮箱" },
];
const TABS = [{ id: "all", title: "全部" }, ...GROUPS];

export interface ProviderFilter {
  search: string;
  tab: string;
}

interface TileProps {
  badge: ReactNode;
  name: string;
  line: string;
  className?: string;
  onClick(): void;
}

const Tile = ({ badge, name, line, className, onClick }: TileProps) => (
  <button
    type="button"
    onClick={onClick}
    className={classes(
      "-outline-offset-2 flex items-center gap-2 rounded-lg border border-line-strong p-2 text-left transition-colors hover:bg-hover active:bg-pressed",
      className,
    )}
  >
    <span
      aria-hidden
      className="flex size-8 shrink-0 items-center justify-center rounded-md bg-accent-soft font-semibold text-accent text-xs"
    >
      {badge}
    </span>
    <span className="min-w-0">
      <span className="block font-medium text-sm">{name}</span>
      <span className="block text-faint text-xs">{line}</span>
    </span>
  </button>
);

function subtitle({ requiresOAuth, domains: [domain] }: MailProviderPreset) {
  if (requiresOAuth) return "需要 Microsoft 授权";
  return domain ? `@${domain}` : "企业自有域名";
}

interface ProviderPickerProps {
  filter: ProviderFilter;
  onFilter(filter: ProviderFilter): void;
  onChoose(choice: ProviderChoice): void;
}

export function ProviderPicker({ filter: { search, tab }, onFilter, onChoose }: ProviderPickerProps) {
  const isMobile = useIsMobile();
  const groups = GROUPS.filter(({ id }) => tab === "all" || tab === id)
    .map((group) => ({
      ...group,
      presets: searchPresets(search).filter((preset) => preset.group === group.id),
    }))
    .filter(({ presets }) => presets.length > 0);

  return (
    <Tabs.Root value={tab} onValueChange={(tab) => onFilter({ search, tab })} className="flex flex-col gap-3">
      <Input
        autoFocus={!isMobile}
        aria-label="搜索邮箱服务商"
        placeholder="搜索名称或邮箱后缀，例如 QQ、163"
        value={search}
        onChange={({ target }) => onFilter({ search: target.value, tab })}
      />
      <Tabs.List aria-label="邮箱类别" className="flex gap-1">
        {TABS.map(({ id, title }) => (
          <Tabs.Trigger key={id} value={id} asChild>
            <Button
              variant="ghost"
              size="xs"
              className="aria-selected:bg-accent-soft aria-selected:text-accent"
            >
              {title}
            </Button>
          </Tabs.Trigger>
        ))}
      </Tabs.List>
      {/* Of a steady height: the dialog would jump under the hand that types. */}
      <Tabs.Content value={tab} tabIndex={-1} className="h-[min(50dvh,404px)] space-y-3 overflow-y-auto">
        {groups.map(({ id, title, presets }) => (
          <section key={id}>
            <h3 className="mb-2 font-medium text-faint text-xs">{title}</h3>
            <div className="grid grid-cols-2 gap-2 sm:grid-cols-3">
              {presets.map((preset) => (
                <Tile
                  key={preset.id}
                  badge={/^\d+$/.test(preset.id) ? preset.id : preset.name[0]}
                  name={preset.name}
                  line={subtitle(preset)}
                  onClick={() => onChoose(preset)}
                />
              ))}
            </div>
          </section>
        ))}
        {groups.length === 0 && (
          <p className="py-10 text-center text-muted text-sm">没有匹配项，可使用下方的自定义连接。</p>
        )}
      </Tabs.Content>
      <Tile
        badge={<Server size={16} strokeWidth={1.75} />}
        name="其他邮箱 / 自定义 IMAP、SMTP"
        line="支持已有邮箱或自建邮件服务器"
        className="border-dashed"
        onClick={() => onChoose("custom")}
      />
    </Tabs.Root>
  );
}
