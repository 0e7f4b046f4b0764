/*
 * Draws one note as a card, with its kind, quoted passage, text, origin and tags. The buttons act
 * through the reading store: one puts the note into sourceItem, which SourceDialog shows, and the
 * other starts the editing of tags. The text block and the name of the kind are exported, so that
 * the dialog shows a note the same way.
 */
import { isText } from "common/json";
import type { ReadingItem } from "common/reading";
import { memo } from "react";
import { Badge, Button, Chip } from "@/core/ui";
import { useReadingStore } from "../state/context";

/**
 * Whatever is not a thought is named as a highlight.
 */
export const itemKindOf = (item: ReadingItem) => (item.item_type === "thought" ? "我的想法" : "划线原文");

export const ItemText = ({ item }: { item: ReadingItem }) => (
  <div className="wrap-anywhere flex max-w-3xl flex-col gap-2 whitespace-pre-wrap">
    {item.abstract && (
      <blockquote className="border-line-strong border-l-2 pl-3 text-muted text-sm">
        {item.abstract}
      </blockquote>
    )}
    <p className="text-lg">{item.content}</p>
  </div>
);

/**
 * Because of memo, a redraw of the list skips a card whose item is the same object. A changed note
 * must therefore arrive as a new object to be seen.
 */
export const ReadingNoteCard = memo(function ReadingNoteCard({ item }: { item: ReadingItem }) {
  const { setState, editTags } = useReadingStore();
  const remark = item.source_removed ? "来源已移除，保留本地引用" : item.is_secret && "私密来源";

  return (
    <article className="flex flex-col gap-2 border-line border-b pt-4 pb-2.5">
      <p className="flex items-center gap-2 text-faint text-xs">
        <Badge tone={item.item_type === "thought" ? "accent" : "plain"}>{itemKindOf(item)}</Badge>
        {remark}
      </p>
      <ItemText item={item} />
      <div className="flex flex-wrap items-center gap-x-1.5 gap-y-1">
        <p className="wrap-anywhere mr-1 text-faint text-xs">
          《{item.book_title}》 · {item.chapter_title || "未归类"}
        </p>
        {item.tags.filter(isText).map((tag) => (
          <Chip key={tag}>#{tag}</Chip>
        ))}
        <div className="-mr-2 ml-auto flex">
          <Button kind="quiet" size="sm" onClick={() => setState({ sourceItem: item })}>
            查看来源
          </Button>
          <Button kind="quiet" size="sm" onClick={() => editTags(item)}>
            标签
          </Button>
        </div>
      </div>
    </article>
  );
});
