import type { ReactNode } from "react";
import { createStoreContext, useStartedStore } from "@/core/page-store";
import type { CloudNotesState } from "./state";
import { type CloudNotesStore, createCloudNotesStore } from "./store";

const { Context, useWhole, usePart } = createStoreContext<CloudNotesState, CloudNotesStore>(
  "Not on the cloud-notes page",
);

export { usePart as useCloudNotes, useWhole as useCloudNotesStore };

/** The state of the cloud-notes page for one signed-in user: give it the user's id as key. */
export const CloudNotesProvider = ({ children }: { children: ReactNode }) => (
  <Context value={useStartedStore(createCloudNotesStore)}>{children}</Context>
);
