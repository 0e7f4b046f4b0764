/*
 * Shows the running version as a link to the about page of the settings, beside a button that
 * hands its click to useVersion. That hook owns all state; the component only turns status and
 * checking into text, icon and colours. The two are separate values, and checking wins wherever
 * they are combined, so an earlier result is not shown as current while a new check runs.
 */
import { Check, CircleArrowUp, Info, RefreshCw } from "lucide-react";
import { Link } from "react-router";
import { IS_DESKTOP_REMOTE } from "../host";
import { classes } from "../ui";
import { isAndroidUpdatePluginAvailable } from "./android/plugin";
import { useVersion } from "./useVersion";

/**
 * A collapsed control drops the link and the button's text, so the version moves into the button's
 * title and label.
 */
interface VersionUpdateControlProps {
  variant?: "bar" | "sidebar" | "inline";
  collapsed?: boolean;
}

const FRAMES = {
  bar: "h-10 justify-end border-line border-b px-3",
  sidebar: "w-full justify-between",
  inline: "justify-end",
};

/**
 * Windows is tested first, then macOS; whatever else the user agent says gets the general word for
 * a desktop.
 */
function platformName(): string {
  if (/Windows/.test(navigator.userAgent)) return "Windows";
  return /Macintosh|Mac OS X/.test(navigator.userAgent) ? "macOS" : "桌面";
}

/** The long text is the button's name, the short one fits a sidebar. */
function textsOf({ status, checking }: Pick<ReturnType<typeof useVersion>, "status" | "checking">) {
  if (checking) return ["检查中…", "检查中"];
  if (status === "available") return ["可更新", "可更新"];
  // A remote desktop client is told that it is synchronised, not that it is the latest.
  if (status === "latest") return IS_DESKTOP_REMOTE ? ["已同步", "已同步"] : ["已是最新", "最新"];
  return ["检查更新", "检查"];
}

function StatusIcon({ status, checking }: Pick<ReturnType<typeof useVersion>, "status" | "checking">) {
  if (checking) return <RefreshCw size={14} className="animate-spin" />;
  if (status === "available") return <CircleArrowUp size={14} className="animate-pulse" />;
  // Any status other than available or latest gets the icon of a running check, but at rest.
  return status === "latest" ? <Check size={14} /> : <RefreshCw size={14} />;
}

/** The running version and the way to a newer one. */
export function VersionUpdateControl({ variant = "bar", collapsed = false }: VersionUpdateControlProps) {
  const { label, status, checking, open } = useVersion();
  const [text, shortText] = textsOf({ status, checking });
  // Without the test of checking, the title could say that the client is synchronised while the
  // text beside it says that a check is running.
  const isSynchronised = IS_DESKTOP_REMOTE && status === "latest" && !checking;
  const title = isSynchronised ? `${platformName()} 客户端已同步至功能版本 v${label}，无需下载安装包` : text;

  return (
    <div
      className={classes(
        "flex min-w-0 items-center gap-1 text-xs",
        FRAMES[variant],
        collapsed && "justify-center",
      )}
    >
      {!collapsed && (
        <Link
          to="/settings?tab=about"
          title={isAndroidUpdatePluginAvailable() ? "Android 安装版本，点击查看更新记录" : "查看版本更新记录"}
          className="flex h-7 min-w-0 items-center gap-1 rounded-md px-1.5 text-muted transition-colors hover:bg-hover hover:text-ink max-md:h-11"
        >
          <Info size={14} className="shrink-0" />
          <span className="truncate">v{label}</span>
        </Link>
      )}
      <button
        type="button"
        disabled={checking}
        onClick={open}
        title={collapsed ? `v${label} · ${title}` : title}
        aria-label={collapsed ? `v${label} · ${title}` : title}
        className={classes(
          "inline-flex h-7 shrink-0 items-center gap-1 rounded-md font-medium transition-colors max-md:h-11",
          collapsed ? "w-8 justify-center" : "px-1.5",
          status === "available" && !checking
            ? "bg-accent text-on-accent hover:bg-accent-hover"
            : "text-muted hover:bg-hover hover:text-ink active:bg-pressed",
        )}
      >
        <StatusIcon status={status} checking={checking} />
        {!collapsed && (variant === "sidebar" ? shortText : text)}
      </button>
    </div>
  );
}
