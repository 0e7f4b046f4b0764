import type { User } from "common/account";
import type { ReactNode } from "react";
import { createStoreContext, useStartedStore } from "@/core/page-store";
import type { CloudNotesState } from "./state";
import { type CloudNotesStore, createCloudNotesStore } from "./store";

const { Context, useWhole, usePart } = createStoreContext<CloudNotesState, CloudNotesStore>(
  "Not on the cloud-notes page",
);

export { usePart as useCloudNotes, useWhole as useCloudNotesStore };

/** The state of the cloud-notes page for one signed-in user: give it the user's id as key. */
export function CloudNotesProvider({ user, children }: { user: User; children: ReactNode }) {
  const store = useStartedStore((around) => createCloudNotesStore({ ...around, userId: user.id }));

  return <Context value={store}>{children}</Context>;
}
