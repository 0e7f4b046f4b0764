/*
 * Shows the state of an update card store as a floating panel and turns its buttons into calls on
 * that store. The store is connected for as long as the prompt is mounted, even while nothing is
 * visible, and the panel appears once it is open and has an `info`. While an update is being
 * applied, the ways to close it are withdrawn; a failure brings them back together with a retry.
 */
import { CircleAlert, CircleCheck, X } from "lucide-react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { desktopBridge } from "@/core/host";
import { Button, IconButton, LAYERS, Progress, Spinner, useBackDismiss } from "@/core/ui";
import type { UpdateInfo } from "@/core/updates/update-info";
import { createUpdateCard, type UpdateCard, type UpdateCardState } from "./update-card";

/** The card stands far from the button that opened it: the focus comes along, and goes back in the end. */
function borrowFocus(card: HTMLElement) {
  // Has to be read before the focus moves, or the card would be its own opener. As the function is
  // declared outside the component, the ref stays the same between renders and does not pull the
  // focus back each time.
  const opener = document.activeElement;
  card.focus();
  // Runs when the card goes. A user who has meanwhile moved the focus out of the card keeps it
  // where it is.
  return () => {
    if (card.contains(document.activeElement) && opener instanceof HTMLElement) opener.focus();
  };
}

/** Offers an update of the web client or of the desktop shell. Opens only when the user asks for it. */
export function UpdatePrompt() {
  // Passes the function itself, so that later renders keep the first store.
  const [card] = useState(createUpdateCard);
  const state = useStore(card);
  useEffect(() => card.connect(), [card]);
  const { info, open, applying, progress, result, errorText } = state;
  // Mirrors the conditions under which the card is visible and has its close button; otherwise a
  // press of Back would be spent on a card nobody sees.
  useBackDismiss(open && info !== undefined && !applying, card.close, LAYERS.update.priority);
  if (!open || !info) return null;

  const title = info.ready ? "更新已准备好" : "发现新版本";
  return (
    <section
      ref={borrowFocus}
      tabIndex={-1}
      aria-label={title}
      style={{ zIndex: LAYERS.update.zIndex }}
      className="fixed bottom-[calc(env(safe-area-inset-bottom)+1rem)] left-4 flex max-h-[calc(100dvh-2rem)] w-[calc(100vw-2rem)] flex-col overflow-y-auto rounded-xl border border-line bg-raised p-4 shadow-floating outline-none sm:w-100"
    >
      <header className="flex items-start">
        <div className="min-w-0 flex-1">
          <h2 className="font-semibold text-lg">{title}</h2>
          <Versions {...info} />
        </div>
        {!applying && (
          <IconButton label="关闭" className="-mt-1 -mr-1.5" onClick={card.close}>
            <X size={16} />
          </IconButton>
        )}
      </header>
      {info.notes && (
        <p className="mt-3 max-h-40 shrink-0 overflow-y-auto whitespace-pre-line text-sm">{info.notes}</p>
      )}
      {info.requiresReinstall && (
        <p className="mt-3 rounded-md bg-accent-soft px-3 py-2 text-sm">
          {info.ready
            ? "客户端核心升级包已在软件内下载并校验完成，点击即可安装。"
            : "点击更新后才会下载、校验并安装客户端核心升级包。"}
        </p>
      )}
      {progress && <ProgressLine {...state} />}
      {result === "error" && (
        <div role="alert" className="mt-3 text-danger text-sm">
          <p className="wrap-anywhere whitespace-pre-line">{errorText}</p>
          {desktopBridge()?.openUpdateLog && (
            <button
              type="button"
              className="underline underline-offset-2 max-md:h-11"
              onClick={() => desktopBridge()?.openUpdateLog?.()}
            >
              查看详细日志
            </button>
          )}
        </div>
      )}
      <p className="mt-3 text-muted text-xs">
        更新会刷新页面或重启客户端，请先保存当前编辑。稍后更新不影响继续使用。
      </p>
      <Actions card={card} info={info} state={state} />
    </section>
  );
}

/**
 * For a new core both numbers are those of the shell, for example v3.1.4 → v3.2.0, not those of
 * the web client.
 */
const Versions = ({ requiresReinstall, currentVersion, version }: UpdateInfo) => (
  <p className="text-muted text-sm">
    {requiresReinstall ? "客户端核心" : "当前版本"} v{currentVersion} → v{version}
  </p>
);

const OUTCOMES = {
  success: { mark: <CircleCheck size={14} className="text-success" />, tone: "success" },
  error: { mark: <CircleAlert size={14} className="text-danger" />, tone: "danger" },
} as const;

function ProgressLine({ progress, applying, result }: UpdateCardState) {
  // Without a result there is no outcome: a spinner shows while applying, and no mark at all for
  // progress that was merely announced.
  const outcome = result && OUTCOMES[result];
  return (
    <div role="status" className="mt-3 text-sm">
      <p className="flex items-center gap-1.5">
        {outcome ? outcome.mark : applying && <Spinner size={14} />}
        {progress?.message}
      </p>
      <Progress label="更新进度" percent={progress?.progress ?? 0} tone={outcome?.tone} className="mt-1.5" />
    </div>
  );
}

/**
 * The order matters: a web update is settled first, whatever its other flags. A core not yet
 * downloaded reads "软件内升级", a downloaded one "安装并重启".
 */
function primaryLabel({ web, requiresReinstall, ready }: UpdateInfo): string {
  if (web) return "更新并刷新";
  if (requiresReinstall) return ready ? "安装并重启" : "软件内升级";
  return ready ? "重启并更新" : "立即更新";
}

function Actions({ card, info, state }: { card: UpdateCard; info: UpdateInfo; state: UpdateCardState }) {
  const { applying, result } = state;
  const bridge = desktopBridge();
  const update = info.requiresReinstall ? card.install : card.apply;
  // The web client updates without a bridge. In a shell the button appears only if the bridge has
  // the function for this kind of update.
  const canUpdate = info.web || (info.requiresReinstall ? bridge?.openFullInstaller : bridge?.applyUpdate);

  // After a success no button is left to press. After an error "稍后" gives way to the forced
  // update, where the shell has one, and the cross in the header closes the card.
  if (result === "success") {
    return (
      <p className="mt-3 flex items-center gap-1.5 text-sm text-success">
        <CircleCheck size={16} /> 更新成功！页面即将刷新...
      </p>
    );
  }
  return (
    <div className="mt-3 flex gap-2">
      {canUpdate && (
        <Button kind="primary" busy={applying} onClick={update}>
          {applying ? "正在应用..." : result === "error" ? "重试更新" : primaryLabel(info)}
        </Button>
      )}
      {result === "error" && bridge?.forceApplyUpdate && <Button onClick={card.force}>强制更新</Button>}
      {result !== "error" && (
        <Button disabled={applying} onClick={card.close}>
          稍后
        </Button>
      )}
    </div>
  );
}
