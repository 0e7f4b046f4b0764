import type { Anniversary } from "common/anniversaries";
import { ApiError, anniversariesApi } from "@/core/api";
import { useAction, useLoad } from "@/core/async";
import { notifyAnniversariesChanged } from "@/core/calendar/anniversary-changes";
import { useToast } from "@/core/ui";
import { useFollowServer } from "../useFollowServer";

export async function readAnniversary(id: number) {
  const record = (await anniversariesApi.list()).find((each) => each.id === id);
  if (!record) throw new ApiError("纪念日不存在或已被删除", { status: 404 });
  return record;
}

/** The user's records and their changes: one at a time beside the editor. They say whether they were made. */
export function useAnniversaries() {
  const load = useLoad("anniversaries", anniversariesApi.list);
  const { data: records, isLoading, error, reload, patch } = load;
  useFollowServer(anniversariesApi.list, load);
  const changing = useAction("操作失败，请重试");
  const saving = useAction("操作失败，请重试");
  const toast = useToast();

  const drop = (id: number) => patch((all) => all.filter((each) => each.id !== id));
  const keep = (record: Anniversary) => patch((all) => [...all.filter(({ id }) => id !== record.id), record]);
  const change = (work: () => Promise<void>, { run } = changing) =>
    run(() => work().then(notifyAnniversariesChanged));

  return {
    records,
    isLoading,
    error,
    reload,
    isBusy: changing.isBusy,
    isSaving: saving.isBusy,
    /** Runs the save of the editor, which gives the stored record. */
    save: (save: () => Promise<Anniversary>) =>
      change(async () => {
        keep(await save());
        toast.success("纪念日已保存");
      }, saving),
    togglePin: ({ id, pinned }: Anniversary) =>
      change(async () => keep(await anniversariesApi.update(id, { pinned: pinned ? 0 : 1 }))),
    remove: ({ id }: Anniversary) =>
      change(async () => {
        await anniversariesApi.delete(id);
        drop(id);
        toast.success("纪念日已删除");
      }),
  };
}
