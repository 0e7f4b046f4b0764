/*
 * Sets up the notes store for the signed-in user and lays out the sidebar, list, document and
 * organise menu within it. `Frame` is a component of its own because it reads the store, which
 * exists only below the provider. It turns the address into store calls: a notebook sets the
 * filter and a note's id opens that note.
 */
import { useEffect } from "react";
import { useLocation, useSearchParams } from "react-router";
import { useModuleStart } from "@/core/navigation";
import { useAuth } from "@/core/session";
import { classes, useComposeQueryAction } from "@/core/ui";
import { DocumentPane } from "./document/DocumentPane";
import { ListPane } from "./list/ListPane";
import { CloudNotebookSidebar } from "./notebooks/CloudNotebookSidebar";
import { CloudNoteOrganizeMenu } from "./organise/CloudNoteOrganizeMenu";
import { CloudNotesProvider, useCloudNotesStore } from "./state/CloudNotesProvider";

export default function CloudNotesPage() {
  const { user } = useAuth();
  if (!user) return null;
  // The key ties the store to one user: another id mounts a new provider, so no component state
  // below it carries over.
  return (
    <CloudNotesProvider key={user.id} user={user}>
      <Frame />
    </CloudNotesProvider>
  );
}

function Frame() {
  const store = useCloudNotesStore();
  const [query] = useSearchParams();
  const { key: visit } = useLocation();
  const isArticle = query.get("article") === "1";
  // A missing parameter gives `Number(null)`, which is 0, and letters give NaN. The effect takes
  // whole numbers above 0, so `note=12` opens note 12, while `note=0` and `note=1.5` open nothing.
  const linkedId = Number(query.get("note"));
  const linkedNotebook = query.get("notebook");
  useModuleStart(() => store.selectCloudFilter("", "", false));
  useComposeQueryAction("cloud-note", () => store.createCloudNote(true));
  // biome-ignore lint/correctness/useExhaustiveDependencies: a link followed again opens the same once more
  useEffect(() => {
    if (linkedNotebook) store.selectCloudFilter(linkedNotebook, "", false);
    if (Number.isInteger(linkedId) && linkedId > 0) void store.openCloudNoteById(linkedId);
  }, [store, linkedNotebook, linkedId, visit]);

  return (
    <div
      data-article-mode={isArticle}
      className={classes("flex h-full bg-page", isArticle && "max-md:flex-col")}
    >
      <CloudNotebookSidebar />
      <ListPane isArticle={isArticle} />
      <DocumentPane isArticle={isArticle} />
      <CloudNoteOrganizeMenu />
    </div>
  );
}
