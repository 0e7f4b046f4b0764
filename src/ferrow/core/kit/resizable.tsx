/*
 * Lays out panels that the user can resize, and keeps their sizes in the browser's local store
 * between visits.
 */
import { GripVertical } from "lucide-react";
import {
  Group,
  type GroupProps,
  Separator,
  type SeparatorProps,
  useDefaultLayout,
} from "react-resizable-panels";
import { localStore } from "@/core/storage";

export { Panel as ResizablePanel } from "react-resizable-panels";

/**
 * Puts the store's functions under the names that the library calls. They run detached from
 * `localStore`, so they must not rely on it as `this`.
 */
const storage = { getItem: localStore.read, setItem: localStore.write };

/** Panels side by side. The sizes that the user gives them are kept under `id`. */
export function ResizablePanelGroup(props: GroupProps & { id: string }) {
  // Layout changes that the user didn't make are not stored, so they can't overwrite the chosen
  // sizes.
  const { defaultLayout, onLayoutChanged } = useDefaultLayout({
    id: props.id,
    storage,
    onlySaveAfterUserInteractions: true,
  });
  // The spread comes last: a caller's own `onLayoutChanged` replaces the one that saves.
  return <Group defaultLayout={defaultLayout} onLayoutChanged={onLayoutChanged} {...props} />;
}

export const ResizableHandle = (props: SeparatorProps) => (
  <Separator
    className="group relative z-10 flex w-px items-center justify-center bg-line outline-none focus-visible:bg-accent data-[separator=active]:bg-accent data-[separator=hover]:bg-line-strong"
    {...props}
  >
    <GripVertical className="h-5 w-2.5 shrink-0 rounded-sm border border-line bg-panel text-faint" />
  </Separator>
);
