/*
 * Edits the store's working copy of an article, whether that article is new or already saved.
 * Title, folder and body are controlled fields: a change goes through `changeWorkingCopy` with
 * only the parts that changed, and the new copy comes back through `useBases`. Nothing is saved
 * from here. `ChangedElsewhere` sits above the fields and receives the conflict state with the two
 * ways to settle it, `keepOwn` and `takeTheirs`.
 */
import { Suspense, useId, useState } from "react";
import { CloudNoteEditor } from "@/cloud-notes";
import { ChangedElsewhere } from "@/core/saving/ChangedElsewhere";
import { Field, isComposing, LoadingState, TextInput } from "@/core/ui";
import { useBases, useBasesStore } from "../state/context";

/**
 * Stands in as the note id while no article is open; it also decides whether the title takes the
 * focus.
 */
const NEW_PAGE = -1;

export function ArticleEditor() {
  // `getState` serves a single read on mount, whereas the values below are subscribed to and
  // follow the store.
  const { changeWorkingCopy, keepOwn, takeTheirs, uploadImage, getState } = useBasesStore();
  const copy = useBases((state) => state.workingCopy);
  const changedTwice = useBases((state) => state.changedTwice);
  const refusals = useBases((state) => state.refusals);
  const folders = useBases((state) => state.catalogue.folders);
  // Another id would build the editor anew, under the hands of somebody who writes on during the first save.
  const [noteId] = useState(() => getState().openArticle?.id ?? NEW_PAGE);
  // A generated id ties the folder field to its datalist, so that two editors in one document
  // would not share suggestions.
  const suggestions = useId();
  // Has to stay below the hooks: React needs the same hooks in the same order on each render, with
  // or without a copy.
  if (!copy) return null;

  return (
    <div className="min-h-0 flex-1 overflow-y-auto">
      <div className="mx-auto flex max-w-3xl flex-col gap-2 p-4 md:px-6">
        <ChangedElsewhere form={{ changedTwice, refusals, keepOwn, takeTheirs }} />
        <div className="grid @2xl:grid-cols-[3fr_2fr] gap-3">
          <Field label="知识标题">
            {(ids) => (
              <TextInput
                {...ids}
                autoFocus={noteId === NEW_PAGE}
                placeholder="知识标题"
                value={copy.title}
                onChange={({ target }) => changeWorkingCopy({ title: target.value })}
                onKeyDown={(event) => {
                  // Enter during composition belongs to the input method, which uses it to accept
                  // a candidate, so it must not move the focus.
                  if (event.key !== "Enter" || isComposing(event)) return;
                  event.preventDefault();
                  // The rich editor is found by its element id, which has to match the one it
                  // renders. While no such element exists, as during the loading fallback, Enter
                  // does nothing.
                  document.getElementById("cloud-note-rich-editor")?.focus();
                }}
              />
            )}
          </Field>
          <Field label="目录（最多二级）">
            {(ids) => (
              <TextInput
                {...ids}
                list={suggestions}
                placeholder="例如：产品/体验设计"
                value={copy.folder}
                onChange={({ target }) => changeWorkingCopy({ folder: target.value })}
              />
            )}
          </Field>
          <datalist id={suggestions}>
            {folders.map((folder) => (
              <option key={folder} value={folder} />
            ))}
          </datalist>
        </div>
        <Suspense fallback={<LoadingState label="正在加载编辑器…" />}>
          <CloudNoteEditor
            noteId={noteId}
            value={copy.content}
            htmlValue={copy.content_html}
            lineSpacing="standard"
            onChange={(content, content_html) => changeWorkingCopy({ content, content_html })}
            onBlur={() => {}}
            uploadImage={uploadImage}
          />
        </Suspense>
      </div>
    </div>
  );
}
