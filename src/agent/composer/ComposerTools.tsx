import { ArrowUp, SlidersHorizontal, Square } from "lucide-react";
import type { ReactNode } from "react";
import { Badge, Button } from "@/core/ui";
import { useAgentState } from "../state/store";
import { abilityCount, type ComposerSettings } from "./settings";

const ROUND =
  "ml-auto grid size-9 shrink-0 place-items-center rounded-full bg-accent text-on-accent transition-opacity disabled:opacity-30";

interface ComposerToolsProps {
  footerStart?: ReactNode;
  settings: ComposerSettings;
  areSettingsOpen: boolean;
  onOpenSettings(): void;
  canSend: boolean;
  onSend(): void;
  /** There while an answer is being written. */
  stop?: { isBusy: boolean; run(): void };
}

/** Below the text: how the answer is made, and the button that sends or stops. */
export function ComposerTools(props: ComposerToolsProps) {
  const { footerStart, settings, areSettingsOpen, onOpenSettings, canSend, onSend, stop } = props;
  const isReadOnly = useAgentState((state) => state.runtimeStatus?.readOnly);
  const isUnguarded = !isReadOnly && settings.approvalMode === "full_access";
  const abilities = abilityCount(settings);
  return (
    <span className="flex flex-wrap items-center gap-1.5">
      {footerStart}
      <Button
        kind="quiet"
        title="对话设置"
        aria-label={isUnguarded ? "完全自动" : "对话设置"}
        aria-expanded={areSettingsOpen}
        icon={<SlidersHorizontal size={16} />}
        onClick={onOpenSettings}
      >
        {isUnguarded && <span className="text-danger">完全自动</span>}
      </Button>
      {isReadOnly && <Badge title="了解功能、检索资料并引用来源回答；本阶段不修改业务数据">只读问答</Badge>}
      {settings.thinking.enabled && <Badge tone="accent">深度思考</Badge>}
      {abilities > 0 && <Badge title="在对话设置中管理技能与连接器">{abilities} 项能力</Badge>}
      {stop ? (
        <button
          type="button"
          aria-label="停止生成"
          className={ROUND}
          disabled={stop.isBusy}
          aria-busy={stop.isBusy}
          // Its element is the one that has just sent.
          data-control="stop"
          onClick={stop.run}
        >
          <Square size={13} fill="currentColor" />
        </button>
      ) : (
        <button type="button" aria-label="发送消息" className={ROUND} disabled={!canSend} onClick={onSend}>
          <ArrowUp size={18} />
        </button>
      )}
    </span>
  );
}
