import { useAuth } from "@/core/session";
import { useLateComponent } from "../useLateComponent";

export function Reminders() {
  const userId = useAuth().user?.id;
  const isSignedIn = userId !== undefined;
  const Stack = useLateComponent(() => import("./ReminderStack"), isSignedIn);
  return isSignedIn && Stack && <Stack userId={userId} />;
}
