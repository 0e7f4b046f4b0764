import type { KnowledgeArticle, SourceScope } from "common/knowledge-bases";
import { ApiError, api, fresh, knowledgeBasesApi, knowledgePreparationApi } from "@/core/api";
import { isSameJson } from "@/core/keep-known";
import type { Core } from "./core";
import { type Dialog, NO_EDITS } from "./state";
import type { Writing } from "./writing";

export function createArticles(core: Core, writing: Writing) {
  const { get, set, openings } = core;

  function show(openArticle?: KnowledgeArticle) {
    set({ ...NO_EDITS, openArticle, view: "knowledge", dialog: undefined });
  }

  function startEditor(article?: KnowledgeArticle) {
    openings.cancel();
    set({ editorKey: get().editorKey + 1 });
    writing.begin(article);
  }

  /** `isCurrent` tells whether the user is still with that article. */
  const actOnArticle = (
    key: string,
    work: (article: KnowledgeArticle, isCurrent: () => boolean) => Promise<void>,
  ) =>
    core.runPageAction(key, async () => {
      const { openArticle } = get();
      if (openArticle) await work(openArticle, openings.begin());
    });

  return {
    async openKnowledgeArticle(pageId: number) {
      if (!core.mayMoveOn()) return;
      const isLatest = openings.begin();
      const { workingCopy } = get();
      try {
        const [article] = await Promise.all([
          fresh(() => knowledgeBasesApi.page(pageId)),
          // On the same wait, so that the article shows as a whole. The reader itself tells of a missing file.
          core.fetchReader().catch(() => {}),
        ]);
        // What was typed during the wait is not given up.
        if (!isLatest() || (get().dirty && !isSameJson(get().workingCopy, workingCopy))) return;
        if (article.base_id === get().baseId) show(article);
        else core.toast.error("这篇知识不属于当前知识库");
      } catch (failure) {
        if (isLatest()) core.report(failure);
      }
    },

    closeArticle() {
      openings.cancel();
      show();
    },

    startNewArticle() {
      if (!core.confirmDiscardEdits()) return;
      show();
      startEditor();
    },

    editArticle() {
      const { openArticle } = get();
      if (openArticle) startEditor(openArticle);
    },

    /** Rejects when the page is gone, or in the trash of this base. Those of other bases are asked for there. */
    async expectArticle(pageId: number) {
      const { deleted_at, base_id } = await knowledgeBasesApi.page(pageId);
      if (deleted_at && base_id === get().baseId) throw new ApiError("知识已在回收站", { status: 404 });
    },

    /** Shows what was typed into a page before others deleted it. */
    editDeleted(article: KnowledgeArticle) {
      show(article);
      startEditor(article);
    },

    changeWorkingCopy: writing.change,
    keepOwn: writing.keepOwn,
    takeTheirs: writing.takeTheirs,

    cancelEditing() {
      if (!core.confirmDiscardEdits()) return;
      const { openArticle, catalogue } = get();
      // One that others have deleted has nothing to go back to.
      const isThere = catalogue.pages.some(({ id }) => id === openArticle?.id);
      set({ ...NO_EDITS, openArticle: isThere ? openArticle : undefined });
    },

    saveKnowledgeArticle: () =>
      core.runPageAction("save", async () => {
        openings.cancel();
        await writing.save();
        await core.reload("知识页已保存");
      }),

    async uploadImage(file: File) {
      try {
        return (await api.notes.upload(file)).url ?? null;
      } catch (failure) {
        core.report(failure);
        return null;
      }
    },

    toggleStar: () =>
      actOnArticle("star", async ({ id, starred }, isCurrent) => {
        const openArticle = await knowledgeBasesApi.star(id, !starred);
        if (isCurrent()) set({ openArticle });
        await core.reload();
      }),

    async trashArticle() {
      if (!core.confirm("把这条知识移入回收站？可以恢复。")) return;
      await actOnArticle("trash", async ({ id }, isCurrent) => {
        await knowledgeBasesApi.trashPage(id);
        if (isCurrent()) show();
        await core.reload();
      });
    },

    restoreArticle: (pageId: number) =>
      core.runPageAction("restore", async () => {
        await knowledgeBasesApi.trashPage(pageId, true);
        await core.reload("知识已恢复");
      }),

    async showVersions() {
      let dialog: Dialog | undefined;
      await actOnArticle("versions", async ({ id }, isCurrent) => {
        const versions = await fresh(() => knowledgeBasesApi.versions(id));
        if (isCurrent()) dialog = { kind: "versions", versions };
      });
      // Only now is its button enabled again, and can have the focus back when the dialog closes.
      if (dialog) set({ dialog });
    },

    async restoreVersion(version: number) {
      if (!core.confirm(`恢复到 v${version} 的内容？当前内容仍保留在历史版本中。`)) return;
      await actOnArticle("restore-version", async ({ id, revision }, isCurrent) => {
        const restored = await knowledgeBasesApi.restore(id, version, revision);
        if (isCurrent()) show(restored);
        await core.reload("已恢复历史内容");
      });
    },

    /** Shows a source as it was cited, beside its current text. False when that could not be fetched. */
    async openSourceSnapshot(sourceId: number, revision: number | undefined, scope: SourceScope) {
      const family = scope === "global" ? knowledgePreparationApi : knowledgeBasesApi;
      try {
        const [cited, current] = await fresh(() =>
          Promise.all([
            family.source(sourceId, revision || undefined),
            revision ? family.source(sourceId) : undefined,
          ]),
        );
        set({ dialog: { kind: "snapshot", cited, current } });
        return true;
      } catch (failure) {
        core.report(failure);
        return false;
      }
    },
  };
}
