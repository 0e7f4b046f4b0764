/*
 * Lays out the notes page for the signed-in user and opens the composer from outside it. The page
 * mounts a notes provider, and its frame and the parts inside it share that provider's store.
 * Address queries and a keyboard shortcut lead to the same openComposer call. Phones swap the side
 * navigation for a toolbar below the stream.
 */
import { Suspense, useEffect } from "react";
import { useModuleStart } from "@/core/navigation";
import { useAuth } from "@/core/session";
import { LAYERS, later, useBackDismiss, useComposeQueryAction, useIsMobile } from "@/core/ui";
import { PhoneCapture } from "./capture/PhoneCapture";
import { NotesNavigation } from "./navigation/NotesNavigation";
import { PhoneToolbar } from "./navigation/PhoneToolbar";
import { NotesProvider, useNotes, useNotesStore } from "./state/NotesProvider";
import { NotesColumn } from "./stream/NotesColumn";
import { TagMenu } from "./tags/TagMenu";

const OpenNotePanel = later(() => import("./detail/OpenNotePanel"));

export default function NotesPageV2() {
  const { user } = useAuth();
  if (!user) return null;
  // The key ties the provider to one user, so another user id mounts a new provider instead of
  // reusing this one.
  return (
    <NotesProvider key={user.id} user={user}>
      <Frame />
    </NotesProvider>
  );
}

function Frame() {
  const { openComposer, closeOpenNote, showAllNotes, setState } = useNotesStore();
  const isPhone = useIsMobile();
  const isElsewhere = useNotes((state) => state.view !== "notes");
  // Whether a note is open is all the frame needs; moving from one note to another leaves this
  // value true.
  const isNoteOpen = useNotes((state) => state.selectedNote !== null);
  useBackDismiss(isPhone && isElsewhere, () => setState({ view: "notes" }), LAYERS.pageMode.priority);
  useModuleStart(() => {
    closeOpenNote();
    showAllNotes();
  });
  useComposeQueryAction("note", openComposer);
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      // With Shift held the key arrives as "N", hence the lower-casing.
      if (!(event.metaKey || event.ctrlKey) || !event.shiftKey || event.key.toLowerCase() !== "n") return;
      event.preventDefault();
      openComposer();
    };
    window.addEventListener("keydown", onKeyDown);
    return () => window.removeEventListener("keydown", onKeyDown);
  }, [openComposer]);

  return (
    <div className="flex h-full max-md:flex-col">
      {!isPhone && <NotesNavigation />}
      <NotesColumn />
      {isPhone && <PhoneToolbar />}
      <TagMenu />
      <PhoneCapture />
      {isNoteOpen && (
        <Suspense>
          <OpenNotePanel />
        </Suspense>
      )}
    </div>
  );
}
