/*
 * Shows the running version, the Android download, the update check, the release notes and a list
 * of features. The version at the top is loaded by readRunningVersion and gives way to the one
 * that UpdateCard reports after a check. The notes are drawn in the order of RELEASE_NOTES, and
 * the first is marked as the newest, so that list must start with the latest release.
 */
import { RELEASE_NOTES, type ReleaseNote } from "common/release-notes";
import { Download, ExternalLink } from "lucide-react";
import { useState } from "react";
import { request } from "@/core/api";
import { useLoad } from "@/core/async";
import { appUrl, desktopBridge, IS_NATIVE_APP } from "@/core/host";
import { AppBrandIcon, Badge, Button, buttonLook, classes, Notice, OutsideLink } from "@/core/ui";
import { isAndroidUpdatePluginAvailable } from "@/core/updates/android/plugin";
import { SettingsGroupCard } from "../SettingsGroupCard";
import { SettingsRow } from "../SettingsRow";
import { UpdateCard } from "./UpdateCard";
import { readRunningVersion } from "./update-check";

/** The mobile shell leads to the website's download page, where the build names one. */
const DOWNLOAD_PAGE = IS_NATIVE_APP && import.meta.env.VITE_ANDROID_DOWNLOAD_PAGE;

/**
 * The answer decides only whether a click on the download link is let through.
 */
const askPackage = () => request<{ available: boolean }>("/android/update");

/**
 * Each text is also the React key of its row, so none may appear twice.
 */
const FEATURES = [
  "待办清单：优先级、标签与子任务",
  "随手记：多级标签、图片与回顾",
  "日历事件管理",
  "AI 助手：支持 DeepSeek、OpenAI 等兼容的模型服务",
  "习惯打卡、番茄钟、日记",
  "客户端热更新 — 无需重新安装",
];

/**
 * Tells which version the number after it means: outside the native app no prefix is needed, and
 * inside it the installed package and the web part can differ. The plugin test is also the one by
 * which readRunningVersion picks its source, so keep the two in step.
 */
function versionPrefix() {
  if (!IS_NATIVE_APP) return "";
  return isAndroidUpdatePluginAvailable() ? "Android 安装版本 " : "网页功能版本 ";
}

const Heading = ({ children }: { children: string }) => (
  <h3 className="pt-5 font-medium text-muted text-sm">{children}</h3>
);

/**
 * Notes are keyed by their text, so one release must not list the same note twice.
 */
const Release = ({ version, date, notes, isNewest }: ReleaseNote & { isNewest: boolean }) => (
  <SettingsGroupCard>
    <div
      className={classes(
        "flex items-center gap-2 border-line border-b px-4 py-2",
        isNewest && "bg-accent-soft",
      )}
    >
      <h4 className="font-semibold">v{version}</h4>
      {isNewest && (
        <Badge tone="accent" solid>
          最新
        </Badge>
      )}
      <time className="ml-auto text-muted text-sm">{date}</time>
    </div>
    <ul className="list-disc space-y-1 py-3 pr-4 pl-8 marker:text-faint">
      {notes.map((note) => (
        <li key={note}>{note}</li>
      ))}
    </ul>
  </SettingsGroupCard>
);

/**
 * The server is asked about a package only when there is no DOWNLOAD_PAGE to lead to. That
 * constant is false outside the native app, so there the question is put and the link goes to the
 * server's own download.
 */
function AndroidDownload() {
  const { data: update } = useLoad("android", askPackage, { enabled: !DOWNLOAD_PAGE });
  const [isMissing, setMissing] = useState(false);
  return (
    <>
      <SettingsRow title="下载 Android 客户端" desc="获取最新正式版，下载后按手机提示安装">
        <OutsideLink
          href={DOWNLOAD_PAGE || appUrl("/api/android/download")}
          aria-label="下载 Android 客户端"
          className={buttonLook()}
          onClick={(event) => {
            // Only a definite false holds the click back and shows the notice. While no answer is
            // there, update is undefined and the link opens as usual.
            if (update?.available !== false) return;
            event.preventDefault();
            setMissing(true);
          }}
        >
          <Download size={14} />
          下载 APK
          <ExternalLink size={12} className="text-faint" />
        </OutsideLink>
      </SettingsRow>
      {isMissing && (
        <div className="px-4 pb-3">
          <Notice>目前还没有发布 Android 安装包。</Notice>
        </div>
      )}
    </>
  );
}

export function AboutSettings() {
  // Undefined until the load answers; the header shows "v..." meanwhile.
  const atStart = useLoad("version", readRunningVersion).data;
  // Set by UpdateCard and preferred to atStart, since the server may have been updated after this
  // tab opened: with 1.2.0 at the start and 1.3.0 from the check, the header shows v1.3.0.
  const [checked, setChecked] = useState<string>();
  // Both the bridge and its openUpdateLog may be absent; the row for the log needs both.
  const bridge = desktopBridge();

  return (
    <div className="space-y-3">
      <SettingsGroupCard>
        <div className="flex items-center gap-4 p-4">
          <AppBrandIcon alt="" width={56} height={56} />
          <div>
            <p className="font-semibold text-xl">我的Quorvane</p>
            <p className="text-muted text-sm">
              {versionPrefix()}v{checked ?? atStart ?? "..."}
            </p>
          </div>
        </div>
      </SettingsGroupCard>
      <SettingsGroupCard>
        <AndroidDownload />
      </SettingsGroupCard>
      <UpdateCard onVersion={setChecked} />
      {bridge?.openUpdateLog && (
        <SettingsGroupCard>
          <SettingsRow title="更新日志" desc="查看更新过程的详细日志，用于排查更新问题">
            <Button icon={<ExternalLink size={14} />} onClick={() => bridge.openUpdateLog?.()}>
              打开日志
            </Button>
          </SettingsRow>
        </SettingsGroupCard>
      )}
      <Heading>版本更新记录</Heading>
      {RELEASE_NOTES.map((release, index) => (
        <Release key={release.version} {...release} isNewest={index === 0} />
      ))}
      <Heading>功能特性</Heading>
      <SettingsGroupCard>
        {FEATURES.map((feature) => (
          <SettingsRow key={feature} title={feature} />
        ))}
      </SettingsGroupCard>
    </div>
  );
}
