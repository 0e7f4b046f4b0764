/*
 * Renders nothing; it runs the offline sender for one user through useStartedStore, with a
 * navigate that does nothing.
 */
import { useStartedStore } from "@/core/page-store";
import { usePreferences } from "@/core/preferences";
import { createOfflineSender } from "../state/createOfflineSender";

export default function OfflineSender({ userId }: { userId: number }) {
  const preferences = usePreferences();
  useStartedStore((around) => createOfflineSender({ ...around, userId, preferences, navigate() {} }));
  return null;
}
