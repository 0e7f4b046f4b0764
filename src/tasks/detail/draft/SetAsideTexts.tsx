import { useStore } from "zustand";
import { Button, Notice } from "@/core/ui";
import type { Draft } from "./draft";
import { joinTexts, TEXT_FIELDS, type Texts } from "./kept-texts";

const NAMES: Texts = { title: "标题", description: "详情" };

/** The other version of a text that was changed in two places at once, until the user has chosen. */
export function SetAsideTexts<Entity, Form extends Texts>({ draft }: { draft: Draft<Entity, Form> }) {
  const setAside = useStore(draft, (state) => state.setAside);
  return TEXT_FIELDS.map((field) => {
    const other = setAside[field];
    if (!other) return null;
    // A failed save shows in the panel's own way, and the chosen text stays in the form.
    const choose = (textFrom: (shown: string) => string) => () =>
      draft.settle(field, textFrom(draft.getState().form[field])).catch(() => {});
    return (
      <Notice
        key={field}
        tone="warning"
        title={`${NAMES[field]}在两处同时被修改，这一份还没有保存：`}
        className="detail-column rounded-none py-3"
      >
        <p className="mb-2 max-h-24 overflow-y-auto whitespace-pre-wrap">{other}</p>
        <div className="flex gap-2">
          <Button size="sm" onClick={choose((shown) => joinTexts(field, shown, other))}>
            两份都保留
          </Button>
          <Button size="sm" onClick={choose(() => other)}>
            改用这一份
          </Button>
          <Button size="sm" kind="quiet" onClick={choose((shown) => shown)}>
            舍弃这一份
          </Button>
        </div>
      </Notice>
    );
  });
}
