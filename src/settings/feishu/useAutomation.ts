/*
 * Gives an automation its change and sync actions, with the calls and texts of its kind. Both
 * write what they learn into the connection's choices under the kind's key, and the automation
 * passed in comes from there, so no copy is kept here. A change is shown first and saved after;
 * switching on also refreshes the module selection and starts a first sync.
 */
import type { FeishuAutomation, FeishuSyncStatus } from "common/connectors";
import { api, fresh } from "@/core/api";
import { useAction, useAttempt } from "@/core/async";
import { useToast } from "@/core/ui";
import type { FeishuConnection } from "./useFeishuConnection";

/** In what the two automations differ. */
export interface AutomationKind<Automation> {
  key: "calendar" | "tasks";
  read(): Promise<Automation>;
  save(settings: object): Promise<Automation>;
  sync(): Promise<FeishuSyncStatus>;
  texts: Record<"switchedOn" | "saved" | "saveFailure" | "syncFailure", string>;
  synced(status: FeishuSyncStatus): string;
}

export function useAutomation<Automation extends FeishuAutomation>(
  kind: AutomationKind<Automation>,
  automation: Automation,
  connection: FeishuConnection,
) {
  const { key, texts } = kind;
  const toast = useToast();
  const attempt = useAttempt();
  const saving = useAction(texts.saveFailure);
  const syncing = useAction(texts.syncFailure);

  /** A save and a sync can be under way together, so each shows only its own fields. */
  const show = (fields: Partial<FeishuAutomation>) =>
    connection.show((choices) => ({ [key]: { ...choices[key], ...fields } }));

  const sync = ({ isFirst = false } = {}) =>
    syncing.run(async () => {
      try {
        const status = await kind.sync();
        show({ status });
        // The first sync follows the message that switching on has just shown, so its success is
        // not announced again.
        if (!isFirst) toast.success(kind.synced(status));
      } catch (error) {
        // Fetches the status the failed sync left behind, without waiting for it. A failure of
        // this read is dropped, so the sync's own error is the one reported.
        fresh(kind.read).then(
          ({ status }) => show({ status }),
          () => {},
        );
        connection.recheck();
        throw error;
      }
    });

  const change = (patch: Partial<Automation>) =>
    saving.run(async () => {
      // The status is left out of what is saved and of what a failure restores, so undoing a
      // change cannot overwrite the result of a sync that ended meanwhile.
      const { status: _status, ...before } = automation;
      show(patch);
      try {
        show(await kind.save({ ...before, ...patch }));
      } catch (error) {
        show(before);
        throw error;
      }
      // Switching on ticks the module. The save stands whatever becomes of this read.
      await attempt("飞书同步范围读取失败", async () => {
        const selection = await api.feishu.cliModules();
        connection.show(() => ({ selection }));
      });
      toast.success(patch.enabled ? texts.switchedOn : texts.saved);
      // Awaited inside the save, so the controls stay disabled until the first sync is over.
      if (patch.enabled) await sync({ isFirst: true });
    });

  return { automation, change, sync, isSaving: saving.isBusy, isSyncing: syncing.isBusy };
}
