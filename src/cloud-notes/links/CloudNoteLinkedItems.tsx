import { Link2, Plus, X } from "lucide-react";
import { Link } from "react-router";
import { Button, IconButton } from "@/core/ui";
import { LinkMark } from "./LinkMark";
import { keyOf, type LinkItem } from "./link-items";
import type { NoteLinks } from "./useNoteLinks";

/** A phone shows the links above the text. */
export function CloudNoteLinkedItems({ links, add }: { links: NoteLinks; add(): void }) {
  if (links.items.length === 0) {
    return (
      <button
        type="button"
        onClick={add}
        className="flex h-11 w-full items-center justify-center gap-1.5 rounded-lg border border-line-strong border-dashed text-muted text-sm hover:bg-hover active:bg-pressed"
      >
        <Link2 size={16} />
        关联待办或日程
      </button>
    );
  }
  return (
    <section aria-label="关联事项">
      <div className="flex items-center justify-between">
        <h3 className="font-medium text-muted text-sm">关联事项 {links.items.length}</h3>
        <Button kind="quiet" size="sm" icon={<Plus size={14} />} onClick={add}>
          添加
        </Button>
      </div>
      <ul className="flex gap-2 overflow-x-auto">
        {links.items.map((item) => (
          <CloudNoteLinkedItemChip key={keyOf(item)} item={item} remove={() => links.remove(item)} />
        ))}
      </ul>
    </section>
  );
}

const CloudNoteLinkedItemChip = ({ item, remove }: { item: LinkItem; remove(): void }) => (
  <li className="group flex max-w-60 shrink-0 items-center rounded-lg border border-line">
    <Link to={item.address} className="flex min-h-11 min-w-0 items-center gap-2 pl-3">
      <LinkMark item={item} />
      <span className="min-w-0">
        <span className="block truncate text-sm">{item.title}</span>
        <span className="block text-faint text-xs">{item.when ?? "待办"}</span>
      </span>
    </Link>
    <IconButton
      label={`取消关联${item.title}`}
      onClick={remove}
      className="sm:pointer-fine:not-group-hover:not-focus-visible:opacity-0"
    >
      <X size={14} />
    </IconButton>
  </li>
);
