/*
 * Tells the user that the device has lost its network and, for three seconds, that it is back. The
 * hook turns browser events into one of three states, and the banner looks up the notice for that
 * state. A page that starts online shows nothing.
 */
import { CircleCheck, type LucideIcon, WifiOff } from "lucide-react";
import { useEffect, useState } from "react";
import { classes } from "@/core/ui";

const RESTORED_FOR_MS = 3000;

type Connection = "online" | "offline" | "restored";

const NOTICES: Record<Exclude<Connection, "online">, { icon: LucideIcon; text: string; tone: string }> = {
  offline: {
    icon: WifiOff,
    text: "设备当前离线；读取内容可能仍可用，写入操作请等网络恢复后确认结果",
    tone: "bg-warning-soft text-warning",
  },
  restored: {
    icon: CircleCheck,
    text: "网络已恢复，可以重新执行失败的操作",
    tone: "bg-success-soft text-success",
  },
};

function useConnection(): Connection {
  const [connection, setConnection] = useState<Connection>(navigator.onLine ? "online" : "offline");
  useEffect(() => {
    // One abort removes both listeners.
    const life = new AbortController();
    const { signal } = life;
    window.addEventListener("offline", () => setConnection("offline"), { signal });
    window.addEventListener("online", () => setConnection("restored"), { signal });
    return () => life.abort();
  }, []);
  useEffect(() => {
    // Going offline again within the three seconds clears the timer, which would otherwise hide
    // the offline notice.
    if (connection !== "restored") return;
    // The last argument is passed on, so after 3000 ms this calls setConnection("online").
    const timer = setTimeout(setConnection, RESTORED_FOR_MS, "online");
    return () => clearTimeout(timer);
  }, [connection]);
  return connection;
}

export function OfflineBanner() {
  const connection = useConnection();
  const notice = connection === "online" ? undefined : NOTICES[connection];
  // The status element stays even when empty, since screen readers announce changes within a live
  // region that already exists.
  return (
    <div
      role="status"
      className={classes("shrink-0 max-md:first:pt-[env(safe-area-inset-top)]", notice?.tone)}
    >
      {notice && (
        <p className="flex items-center justify-center gap-2 px-4 py-1.5 text-sm">
          <notice.icon size={16} strokeWidth={1.75} className="shrink-0" />
          {notice.text}
        </p>
      )}
    </div>
  );
}
