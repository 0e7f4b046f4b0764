import { useAuth } from "@/core/session";
import { useLateComponent } from "../useLateComponent";

/** Records how the client is used, when the user wants that. Draws nothing. */
export function UsageTracker() {
  const { user, token, sessionVerified } = useAuth();
  const userId = sessionVerified ? user?.id : undefined;
  const Tracking = useLateComponent(() => import("./Tracking"), userId !== undefined);
  return userId !== undefined && Tracking && <Tracking userId={userId} token={token} />;
}
