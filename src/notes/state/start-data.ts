import { parseJsonList } from "common/json";
import type { QuickNoteTag } from "common/notes";
import { parentTagPath } from "common/tag-paths";
import { cutText } from "common/text";
import { api } from "@/core/api";
import type { Page } from "./page";
import type { QuickNoteTemplate } from "./state";

export const MOST_TEMPLATES = 20;

function readTagOrder(text?: string): string[] {
  const names = parseJsonList(text);
  return names.every((name) => typeof name === "string") ? names : [];
}

const isTemplate = (value: unknown): value is QuickNoteTemplate => {
  const { id, name, content } = (value ?? {}) as Partial<QuickNoteTemplate>;
  return [id, name, content].every((text) => typeof text === "string");
};

export const readTemplates = (text?: string): QuickNoteTemplate[] =>
  parseJsonList(text)
    .filter(isTemplate)
    .slice(0, MOST_TEMPLATES)
    .map(({ id, name, content }) => ({ id, name: cutText(name, 32), content: cutText(content, 5000) }));

/** The tags that have others below them. */
const groupNames = (tags: QuickNoteTag[]) => {
  const parents = new Set(tags.map(({ name }) => parentTagPath(name)));
  return new Set(tags.map(({ name }) => name).filter((name) => parents.has(name)));
};

const sameNames = (a: QuickNoteTag[], b: QuickNoteTag[]) =>
  a.length === b.length && a.every(({ name }, index) => name === b[index]?.name);

/** The tags, the numbers and the two settings of the page. */
export function createStartData({ setState, toast }: Page) {
  async function loadTags() {
    const tags = await api.tags.list();
    setState((state) => ({
      tags,
      // The tree stays as the user has opened it while no tag comes or goes.
      collapsedTags: sameNames(state.tags, tags) ? state.collapsedTags : groupNames(tags),
    }));
  }
  const loadNumbers = async () => setState({ stats: await api.notes.stats() });

  return {
    /** Rejects when it fails. */
    loadTags,
    /** Reads tags and numbers again after notes changed. A failure leaves the old ones. */
    async refreshCounts() {
      await Promise.allSettled([loadTags(), loadNumbers()]);
    },
    start() {
      loadTags().catch(() => toast.error("标签加载失败"));
      loadNumbers().catch(() => toast.error("随手记统计加载失败"));
      // Not from the cache: it may be older than what this page itself wrote on its last visit.
      api.settings
        .get("quick_notes_", { cache: "no-store" })
        .then((settings) =>
          setState({
            tagOrder: readTagOrder(settings.quick_notes_tag_order),
            personalTemplates: readTemplates(settings.quick_notes_templates),
          }),
        )
        .catch(() => {});
    },
  };
}

export type StartData = ReturnType<typeof createStartData>;
