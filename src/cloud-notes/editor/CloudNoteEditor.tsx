/*
 * Mounts an editor session into a plain element and draws the tools, the character count and the
 * suggestion menu around it. The session is created once and reads the current props through a
 * ref, while new values reach it through `follow`. Its extensions report their menu through a
 * callback into the state of this component. The keys for that menu are caught on their way down,
 * before the editor gets them.
 */
import type { Editor } from "@tiptap/core";
import { useEditorState } from "@tiptap/react";
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from "react";
import { LINE_SPACING } from "@/core/markdown/editor-shared";
import { isComposing, ListBox, ListOption, Popover, useListBox, useToast } from "@/core/ui";
import type { EditorMenuState } from "./extensions";
import { countCharacters } from "./markdown/note-document";
import { type CloudNoteEditorProps, createEditorSession, type EditorSession } from "./session";
import { EditorTools } from "./tools/EditorTools";
import { useImageTooLate } from "./useImageTooLate";
import "./note-page.css";

/**
 * The rich editor of one document, which its host gives a key. It loads and saves nothing itself. The id may change
 * under the typing hand: a new document gets one with its first save.
 */
export default function CloudNoteEditor(props: CloudNoteEditorProps) {
  const { value, htmlValue } = props;
  const area = useRef<HTMLDivElement>(null);
  // The session outlives the render that created it, so it must ask here for the props. Props
  // caught in its closure would stay those of the first render.
  const latest = useRef(props);
  latest.current = props;
  // The session takes this function once, so the one of the first render is kept.
  const onImageTooLate = useRef(useImageTooLate());
  const toast = useToast();
  const onImageUnreadable = useRef(() => toast.error("有图片未能粘贴：原处的图片已打不开"));
  const [session, setSession] = useState<EditorSession>();
  const [menu, setMenu] = useState<EditorMenuState | null>(null);
  const [active, setActive] = useState(0);
  const list = useListBox({
    count: menu?.items.length ?? 0,
    stopsAtEnds: true,
    active,
    onActivate: setActive,
    // The index is checked against the current items, as the menu may be gone or shorter by then.
    onChoose: (index) => menu?.items[index] && menu.choose(menu.items[index]),
  });

  // With no dependencies there is one session from mounting to unmounting, and a changed `noteId`
  // does not disturb it.
  useLayoutEffect(() => {
    if (!area.current) return;
    const created = createEditorSession(
      area.current,
      () => latest.current,
      (next) => {
        setMenu(next);
        // Each report may bring other items, so the choice starts again at the first.
        setActive(0);
      },
      onImageTooLate.current,
      onImageUnreadable.current,
    );
    // The tools and the count need the session, so they appear only with the render that this
    // starts.
    setSession(created);
    return created.destroy;
  }, []);
  // This runs once the session exists, and again when either value changes. Other changes of the
  // props do not touch the document.
  useLayoutEffect(() => session?.follow(value, htmlValue), [session, value, htmlValue]);

  function handleEditorMenuKeys(event: KeyboardEvent) {
    // Without items, or while an input method is composing, the keys belong to the editor. Keys
    // other than these three go on to it in any case.
    if (!menu?.items.length || isComposing(event) || !["ArrowDown", "ArrowUp", "Enter"].includes(event.key))
      return;
    // Otherwise Enter would also split the paragraph, and the arrows would move the caret away
    // from the typed words.
    event.stopPropagation();
    list.field.onKeyDown(event);
  }

  return (
    <div data-note-id={props.noteId} className="relative flex grow flex-col">
      {session && (
        <EditorTools
          session={session}
          canAttach={!!props.uploadAttachment}
          canMakeTasks={!!props.createLinkedTodo}
        />
      )}
      <div
        ref={area}
        // The tools of a selection hang on it, and go along with its text.
        className="relative flex grow flex-col"
        style={{ lineHeight: LINE_SPACING[props.lineSpacing] }}
        onKeyDownCapture={handleEditorMenuKeys}
      />
      {session && <CharacterCount editor={session.editor} />}
      {menu && menu.items.length > 0 && (
        <Popover
          anchor={{ x: menu.left, y: menu.top + 4, height: menu.height + 8 }}
          role="group"
          priority={80}
          onClose={() => setMenu(null)}
        >
          <ListBox
            list={list}
            label={menu.label}
            className="max-h-[min(18rem,calc(var(--mobile-viewport-height,100dvh)*0.4))] w-60 overflow-y-auto p-1"
          >
            {menu.items.map(({ id, label, hint }, index) => (
              <ListOption key={id} index={index}>
                <span className="min-w-0 flex-1 truncate">{label}</span>
                <span className="text-faint text-xs">{hint}</span>
              </ListOption>
            ))}
          </ListBox>
        </Popover>
      )}
    </div>
  );
}

function CharacterCount({ editor }: { editor: Editor }) {
  // The selector runs with the editor's transactions, but only a changed number draws this
  // component again. That keeps the count out of the renders of the whole editor.
  const count = useEditorState({ editor, selector: () => countCharacters(editor.state.doc) });
  return (
    <output
      aria-label="字数统计"
      aria-live="off"
      className="block py-3 text-right text-faint text-xs tabular-nums"
    >
      {count} 字
    </output>
  );
}
