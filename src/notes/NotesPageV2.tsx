import { Suspense, useEffect } from "react";
import { useAuth } from "@/core/session";
import { later, useComposeQueryAction, useIsMobile } from "@/core/ui";
import { PhoneCapture } from "./capture/PhoneCapture";
import { NotesNavigation } from "./navigation/NotesNavigation";
import { PhoneToolbar } from "./navigation/PhoneToolbar";
import { NotesProvider, useNotesStore } from "./state/NotesProvider";
import { NotesColumn } from "./stream/NotesColumn";
import { TagMenu } from "./tags/TagMenu";

const OpenNotePanel = later(() => import("./detail/OpenNotePanel"));

export default function NotesPageV2() {
  const { user } = useAuth();
  if (!user) return null;
  return (
    <NotesProvider key={user.id} user={user}>
      <Frame />
    </NotesProvider>
  );
}

function Frame() {
  const { openComposer } = useNotesStore();
  const isPhone = useIsMobile();
  useComposeQueryAction("note", openComposer);
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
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
      <Suspense>
        <OpenNotePanel />
      </Suspense>
    </div>
  );
}
