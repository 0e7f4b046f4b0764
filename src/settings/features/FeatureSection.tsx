import { Settings } from "lucide-react";
import type { ReactNode } from "react";
import { NAV_MODULES } from "@/core/navigation";
import { SettingsBlockHeader } from "../SettingsBlockHeader";

interface FeatureSectionProps {
  moduleKey: string;
  title: string;
  desc: string;
  children: ReactNode;
}

/** The settings of one module. Links lead to it by the anchor "feature-" and the key. */
export const FeatureSection = ({ moduleKey, title, desc, children }: FeatureSectionProps) => (
  <section id={`feature-${moduleKey}`} className="flex scroll-mt-4 flex-col gap-3">
    <SettingsBlockHeader
      icon={NAV_MODULES.find(({ key }) => key === moduleKey)?.icon ?? Settings}
      title={title}
      desc={desc}
    />
    {children}
  </section>
);
