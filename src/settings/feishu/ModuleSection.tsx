/*
 * Lists the Feishu modules by direction of sync and saves the selection whenever a box is ticked
 * or cleared. The selection itself lives in the connection's data, not here, so toggle shows the
 * new list there at once, sends it, and then shows either the list the server returned or the
 * former one.
 */
import type { FeishuModuleSelection } from "common/connectors";
import { api } from "@/core/api";
import { useAction } from "@/core/async";
import { Badge, Checkbox, Notice, Spinner, useToast } from "@/core/ui";
import type { FeishuConnection } from "./useFeishuConnection";

/**
 * A module whose direction matches neither entry is not listed, though its id stays in enabled and
 * is sent along with the rest.
 */
const GROUPS = [
  { direction: "read_only", title: "只读同步", badge: "飞书 → 软件" },
  { direction: "two_way", title: "双向同步", badge: "飞书 ↔ 软件" },
];

/** These need no new authorisation. */
const MESSAGE_MODULES = ["group_messages", "p2p_messages"];

interface ModuleSectionProps {
  selection: FeishuModuleSelection;
  connection: FeishuConnection;
}

export function ModuleSection({ selection: { modules, enabled }, connection }: ModuleSectionProps) {
  const toast = useToast();
  const { run, isBusy } = useAction("保存飞书内容范围失败");
  // Replaces the selection as a whole, with the modules of this render and the given ids.
  const show = (ids: string[]) => connection.show(() => ({ selection: { modules, enabled: ids } }));

  const toggle = (id: string, isOn: boolean) =>
    run(async () => {
      // The full list is sent, not the difference. With ["a"] enabled, ticking "b" sends ["a",
      // "b"]. It is built from the list of this render, so the boxes are disabled while a save
      // runs; otherwise a second click could start from an outdated list.
      const wanted = isOn ? [...enabled, id] : enabled.filter((each) => each !== id);
      show(wanted);
      try {
        // The server's list has the last word and may differ from the one that was asked for.
        show((await api.feishu.saveCliModules(wanted)).enabled);
      } catch (error) {
        // Puts back the list from before the click, then throws again so that useAction sees the
        // failure and the success message is skipped.
        show(enabled);
        throw error;
      }
      const needsAuthorisation = isOn && !MESSAGE_MODULES.includes(id);
      toast.success(needsAuthorisation ? "同步模块已开启；首次使用请更新飞书授权权限" : "飞书同步范围已更新");
    });

  return (
    <section aria-label="同步内容" className="space-y-3 p-4">
      <div>
        <div className="flex items-center gap-2">
          <h4 className="font-medium">同步内容</h4>
          {isBusy && <Spinner size={14} />}
        </div>
        <p className="text-muted text-sm">勾选后立即保存；写入操作仅在你明确要求时执行</p>
      </div>
      {GROUPS.map(({ direction, title, badge }) => (
        <div key={direction} className="space-y-2">
          <div className="flex items-center gap-2">
            <h5 className="font-medium text-muted text-sm">{title}</h5>
            <Badge>{badge}</Badge>
          </div>
          <div className="grid gap-2 sm:grid-cols-2">
            {modules
              .filter((module) => module.direction === direction)
              .map(({ id, label, description }) => (
                <Checkbox
                  key={id}
                  checked={enabled.includes(id)}
                  disabled={isBusy}
                  onChange={(isOn) => toggle(id, isOn)}
                  className="gap-3 rounded-md border border-line px-3 py-2 transition-colors hover:bg-hover has-checked:border-transparent has-checked:bg-accent-soft"
                >
                  <span>
                    <span className="block font-medium">{label}</span>
                    <span className="block text-muted text-xs">{description}</span>
                  </span>
                </Checkbox>
              ))}
          </div>
        </div>
      ))}
      {enabled.length === 0 && <Notice tone="warning">当前已关闭全部飞书同步权限。</Notice>}
    </section>
  );
}
