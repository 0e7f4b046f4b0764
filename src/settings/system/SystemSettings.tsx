import { ChartColumn, Info, Palette, PanelLeft } from "lucide-react";
import { Notice } from "@/core/ui";
import { SettingsBlockHeader } from "../SettingsBlockHeader";
import { SettingsGroupCard } from "../SettingsGroupCard";
import { SettingsLinkButton } from "../SettingsLinkButton";
import { SettingsRow } from "../SettingsRow";
import { NavigationSettings } from "./NavigationSettings";
import { ThemeSettings } from "./ThemeSettings";

const BLOCK = "mt-8 flex scroll-mt-4 flex-col gap-3";

export const SystemSettings = () => (
  <>
    <Notice role="note" icon={<Info size={14} />}>
      系统设置管理应用外观与导航；各业务模块的偏好已统一移到“功能设置”。
    </Notice>
    <section id="system-appearance" className={BLOCK}>
      <SettingsBlockHeader icon={Palette} title="外观" desc="主题、深色模式与显示体验" />
      <ThemeSettings />
    </section>
    <section id="system-navigation" className={BLOCK}>
      <SettingsBlockHeader icon={PanelLeft} title="导航与布局" desc="分别管理电脑侧边栏与手机底部导航" />
      <NavigationSettings />
    </section>
    <section id="system-usage" className={BLOCK}>
      <SettingsBlockHeader
        icon={ChartColumn}
        title="使用习惯分析"
        desc="回顾各模块的操作分布，找出可以改善的使用方式"
      />
      <SettingsGroupCard>
        <SettingsRow title="我的使用报告" desc="仅记录模块、操作类型与时间；可随时暂停记录或清除历史">
          <SettingsLinkButton to="/usage-insights" label="查看使用分析" />
        </SettingsRow>
      </SettingsGroupCard>
    </section>
  </>
);
