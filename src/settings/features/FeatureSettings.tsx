/*
 * Lays out the settings of the modules on one long page, with a directory that scrolls to each
 * section. FEATURE_SECTIONS feeds both the directory and the sections, so their order agrees, and
 * FEATURE_ROWS supplies the controls of each by moduleKey. A banner above the sections tells how
 * saving stands, from the state that usePreferences holds.
 */
import { CloudCheck, TriangleAlert } from "lucide-react";
import { usePreferences } from "@/core/preferences";
import { Notice, Spinner } from "@/core/ui";
import { SettingsGroupCard } from "../SettingsGroupCard";
import { FeatureSection } from "./FeatureSection";
import { FEATURE_ROWS } from "./feature-rows";
import { FEATURE_SECTIONS } from "./sections";

/**
 * Holds a text for each sync state except "error", which SyncBanner answers before it looks here.
 * A new state needs an entry.
 */
const SYNC_TEXTS = {
  saving: "正在保存并同步修改…",
  saved: "修改已保存并同步。",
  idle: "所有修改都会自动保存并同步，无需点击“保存”。",
};

/**
 * An error gets its own notice with a retry, which sticks while the page scrolls; the other states
 * share a plain one that scrolls away.
 */
function SyncBanner() {
  const { syncState, retrySync } = usePreferences();
  if (syncState === "error") {
    // It follows the reader down the page: the control that was just changed may be far from the top.
    return (
      <Notice
        tone="danger"
        className="sticky top-14 z-10 md:top-2"
        icon={<TriangleAlert size={14} />}
        onRetry={retrySync}
      >
        本地已保存，但同步失败。网络恢复后可重试。
      </Notice>
    );
  }
  return (
    <Notice icon={syncState === "saving" ? <Spinner size={14} /> : <CloudCheck size={14} />}>
      {SYNC_TEXTS[syncState]}
    </Notice>
  );
}

/**
 * The id must be built just as FeatureSection builds it. If no such section is on the page,
 * nothing happens. The address stays as it is, so jumps leave no entries in the history.
 */
function jumpTo(moduleKey: string) {
  // Readers whose system asks for reduced motion are moved at once, without the glide.
  const behavior = matchMedia("(prefers-reduced-motion: reduce)").matches ? "instant" : "smooth";
  document.getElementById(`feature-${moduleKey}`)?.scrollIntoView({ block: "start", behavior });
}

/**
 * It comes before the sections in the markup and so stands above them in a narrow container. From
 * the 3xl width on, order-1 moves it into the right column, where it sticks. The container's width
 * counts here, not the window's.
 */
const FeatureDirectory = () => (
  <nav aria-label="功能目录" className="@3xl:sticky @3xl:top-4 @3xl:order-1">
    <SettingsGroupCard>
      <p className="px-4 pt-3 pb-1 text-faint text-xs">功能目录</p>
      <div className="grid @3xl:grid-cols-1 @xl:grid-cols-7 grid-cols-4 px-2 pb-2">
        {FEATURE_SECTIONS.map(({ moduleKey, title }) => (
          <button
            key={moduleKey}
            type="button"
            onClick={() => jumpTo(moduleKey)}
            className="h-8 truncate rounded-md px-2 text-left text-sm transition-colors hover:bg-hover active:bg-pressed max-md:h-11"
          >
            {title}
          </button>
        ))}
      </div>
    </SettingsGroupCard>
  </nav>
);

/** The directory stands beside the sections only where these keep each choice beside its text. */
export const FeatureSettings = () => (
  <div className="@container">
    <div className="grid @3xl:grid-cols-[minmax(0,1fr)_224px] items-start @3xl:gap-6 gap-3">
      <FeatureDirectory />
      <div className="min-w-0 space-y-8">
        <SyncBanner />
        {FEATURE_SECTIONS.map((section) => (
          <FeatureSection key={section.moduleKey} {...section}>
            <SettingsGroupCard>{FEATURE_ROWS[section.moduleKey]}</SettingsGroupCard>
          </FeatureSection>
        ))}
      </div>
    </div>
  </div>
);
