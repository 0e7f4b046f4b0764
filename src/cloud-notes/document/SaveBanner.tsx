/*
 * Shows a notice while the cloud save of a note is in conflict or has failed, with buttons that
 * lead out of that state. Both flags come from the one `cloudSaveStatus` in the store, so they
 * cannot hold together, and under any other status nothing is drawn.
 */
import { Button, keepFocus, Notice } from "@/core/ui";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";

export function SaveBanner() {
  const store = useCloudNotesStore();
  const isConflict = useCloudNotes((state) => state.cloudSaveStatus === "版本冲突");
  const hasFailed = useCloudNotes((state) => state.cloudSaveStatus === "保存失败");
  if (!isConflict && !hasFailed) return null;
  // The methods are passed on without their store and called bare, so they must work without
  // `this`.
  const choices: [string, () => unknown][] = isConflict
    ? [
        ["保留本地并保存", store.keepLocalVersion],
        ["使用云端版本", store.adoptRemoteVersion],
        ["合并两端内容", store.mergeConflictVersions],
      ]
    : [["重试保存", store.requestCloudSave]];
  return (
    <Notice tone={isConflict ? "warning" : "danger"} className="mx-3 mt-2 shrink-0">
      <div className="flex flex-wrap items-center justify-between gap-2">
        {isConflict ? "云端有新版本，请选择保留的内容" : "自动保存失败，草稿仍在本地"}
        <div className="flex flex-wrap gap-1.5">
          {choices.map(([label, choose]) => (
            // Taking the focus would start a save, and the banner would go between press and release.
            <Button key={label} size="sm" onMouseDown={keepFocus} onClick={() => choose()}>
              {label}
            </Button>
          ))}
        </div>
      </div>
    </Notice>
  );
}
