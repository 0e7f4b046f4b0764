import type { CloudNote } from "common/cloud-notes";
import { useState } from "react";
import { api, fresh } from "@/core/api";
import { useAction, useLoad } from "@/core/async";
import { Button, classes, EmptyState, FailedState, LoadingState } from "@/core/ui";
import { NoteSidePanel } from "../NoteSidePanel";
import { noteTime } from "../noteTime";
import { noteExcerpt } from "../relations/noteExcerpt";
import { useCloudNotesStore } from "../state/CloudNotesProvider";

const Side = ({ title, text }: { title: string; text: string }) => (
  <section className="min-w-0 flex-1">
    <h3 className="mb-1 truncate text-muted text-xs">{title}</h3>
    <p className="wrap-anywhere h-[32vh] overflow-y-auto whitespace-pre-wrap rounded-md bg-panel p-2 text-sm">
      {text}
    </p>
  </section>
);

export function VersionHistoryPanel({ note }: { note: CloudNote }) {
  const store = useCloudNotesStore();
  const ask = () => fresh(() => api.cloudNotes.history(note.id));
  const { data, error, reload } = useLoad(`${note.id} ${note.revision}`, ask, {
    failure: "历史版本加载失败",
  });
  const { run, isBusy } = useAction();
  const [comparedId, setComparedId] = useState<number>();
  const compared = data?.find(({ id }) => id === comparedId);

  return (
    <NoteSidePanel
      title="历史版本"
      wide={compared !== undefined}
      close={() => store.setState({ historyOpen: false })}
      tools={
        compared && (
          <>
            <Side title={`历史版本 · ${noteTime(compared.created_at)}`} text={compared.content} />
            <Side title="当前版本" text={note.content} />
          </>
        )
      }
    >
      {!data && (error ? <FailedState message={error} onRetry={reload} /> : <LoadingState />)}
      {data?.length === 0 && <EmptyState title="还没有历史版本" />}
      <ul className="flex flex-col gap-2 px-2">
        {data?.map((version) => (
          <li
            key={version.id}
            className={classes(
              "rounded-lg border p-3",
              version === compared ? "border-accent bg-accent-soft" : "border-line",
            )}
          >
            <p className="truncate text-muted text-xs">
              {noteTime(version.created_at)} · {version.notebook}
            </p>
            <p className="mt-1 truncate font-medium">{version.title || "无标题"}</p>
            <p className="mt-1 line-clamp-3 break-all text-muted text-sm">
              {noteExcerpt(version.content.slice(0, 2000))}
            </p>
            <div className="mt-2 flex justify-end gap-1">
              <Button
                kind="quiet"
                size="sm"
                onClick={() => setComparedId(version === compared ? undefined : version.id)}
              >
                {version === compared ? "收起对比" : "与当前对比"}
              </Button>
              <Button
                size="sm"
                disabled={isBusy}
                onClick={() => run(() => store.restoreCloudNoteVersion(version))}
              >
                恢复此版本
              </Button>
            </div>
          </li>
        ))}
      </ul>
    </NoteSidePanel>
  );
}
