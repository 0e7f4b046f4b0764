/*
 * Assembles the composer from its head, the editor inside its insert tools, the tag picker, the
 * templates and the foot. The store holds the draft: the editor and the insert tools both get it
 * from there and both write it back through changeDraft. Picker and toolbar act on the editor
 * through its handle, which is also given to the store so that code outside can reach it.
 */
import { Suspense, useCallback, useMemo, useRef } from "react";
import { classes, LAYERS, later, useBackDismiss, useIsMobile } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { ComposerHead } from "./ComposerHead";
import { ComposerInsertTools } from "./ComposerInsertTools";
import { ComposerToolRow } from "./ComposerToolRow";
import { type NoteEditorHandle, NoteMarkdownEditor } from "./NoteMarkdownEditor";
import { NoteTagPicker } from "./NoteTagPicker";

const TemplatePanel = later(() => import("../templates/TemplatePanel"));

/**
 * The editor counts as a control, so a click in the text keeps the cursor where the editor puts
 * it.
 */
const CONTROLS = "button, a, input, select, label, .cm-editor";

/** Where new notes are written: at the head of the stream, on phones in a sheet of its own. */
export function NoteComposer() {
  const store = useNotesStore();
  const isPhone = useIsMobile();
  const editor = useRef<NoteEditorHandle>(null);
  const draft = useNotes((state) => state.draft);
  const tags = useNotes((state) => state.tags);
  const tagFilter = useNotes((state) => state.tagFilter);
  // A draft or a running upload keeps the composer unfolded whatever composerExpanded says.
  const isExpanded = useNotes((state) => state.composerExpanded || state.uploading || state.draft !== "");
  // On phones this opens the insert tools as well as the text tools. Opening the picker then hides
  // the insert tools and images, while the text tools stay.
  const moreToolsOpen = useNotes((state) => state.moreToolsOpen);
  const tagPickerOpen = useNotes((state) => state.tagPickerOpen);
  const templatePanelOpen = useNotes((state) => state.templatePanelOpen);
  const tagNames = useMemo(() => tags.map(({ name }) => name), [tags]);
  // Above a phone's keyboard the picker and the templates leave room for the text alone.
  const isCramped = isPhone && (tagPickerOpen || templatePanelOpen);
  const expand = () => store.setState({ composerExpanded: true });
  // Must keep its identity between renders: React calls a changed ref callback with null and then
  // with the handle, which would disconnect the editor from the store each time.
  const connectEditor = useCallback(
    (handle: NoteEditorHandle | null) => {
      editor.current = handle;
      store.connectComposer(handle);
    },
    [store],
  );
  // On phones, going back folds the tools and closes both panels before it acts on layers of lower
  // priority.
  useBackDismiss(
    isPhone && moreToolsOpen,
    () => store.setState({ moreToolsOpen: false, tagPickerOpen: false, templatePanelOpen: false }),
    LAYERS.menu.priority,
  );

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard reaches the field itself
    <section
      aria-label="记录此刻"
      onFocus={expand}
      // After a recorded note it is folded while the focus is still inside.
      onPointerDown={expand}
      // What is none of its controls belongs to the field.
      onClick={({ target, currentTarget }) => {
        const pressed = target as Element;
        // React also passes on clicks from portals rendered inside this section; contains leaves
        // those out, as their elements lie elsewhere in the page.
        if (currentTarget.contains(pressed) && !pressed.closest(CONTROLS)) editor.current?.focus();
      }}
      className={classes(
        "flex flex-col",
        isPhone
          ? "h-full"
          : "mb-2 rounded-xl border border-line-strong bg-raised px-4 py-3 transition-colors not-focus-within:hover:border-faint focus-within:border-accent",
      )}
    >
      <ComposerHead />
      <ComposerInsertTools
        text={draft}
        change={store.changeDraft}
        busy={(uploading) => store.setState({ uploading })}
        showTools={isExpanded && !isCramped && (!isPhone || moreToolsOpen)}
        showImages={!isCramped}
        className={isPhone ? "min-h-16 flex-1" : undefined}
      >
        <NoteMarkdownEditor
          ref={connectEditor}
          value={draft}
          onChange={store.changeDraft}
          onSubmit={store.createNote}
          tags={tagNames}
          ariaLabel="记录随手记"
          placeholder={tagFilter ? `记录到 #${tagFilter}…` : "写下一个想法… 输入 # 添加标签"}
          className={isPhone ? "flex-1" : classes("max-h-[50vh]", isExpanded && "min-h-20")}
        />
      </ComposerInsertTools>
      {tagPickerOpen && (
        <NoteTagPicker
          tags={tags}
          select={(name) => {
            // A chosen tag closes the picker and goes to the editor; closing without a choice only
            // returns the focus.
            store.setState({ tagPickerOpen: false });
            editor.current?.insertTag(name);
          }}
          close={() => {
            store.setState({ tagPickerOpen: false });
            editor.current?.focus();
          }}
          className="md:order-1"
        />
      )}
      {isExpanded && templatePanelOpen && (
        <Suspense>
          <TemplatePanel />
        </Suspense>
      )}
      {isExpanded && <ComposerToolRow format={(kind) => editor.current?.format(kind)} />}
    </section>
  );
}
