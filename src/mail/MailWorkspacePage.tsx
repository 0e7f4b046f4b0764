/*
 * Shows the mail client in an iframe and keeps its session going. A launch number drives it: each
 * increase asks the server for a new address, which becomes the frame's source. The number rises
 * when the user retries, when the frame reports by message that it needs to reconnect, or after a
 * sign-in that such a report was waiting for.
 */
import type { MailFrameMessage } from "common/webmail";
import { TriangleAlert } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { Link, useNavigate } from "react-router";
import { api, getAuthToken } from "@/core/api";
import { useLoad } from "@/core/async";
import { API_ORIGIN } from "@/core/host";
import { useAuth } from "@/core/session";
import { Button, EmptyState, LoadingState } from "@/core/ui";

/**
 * The least time between two launches that the frame asks for, so that a frame which keeps failing
 * does not reload without end. Of requests at 0, 3 and 6 seconds, the first and the third are
 * granted.
 */
const RECONNECT_GAP_MS = 5000;
const ASSISTANT = "/mail/assistant";
const OPENING = "正在打开邮箱…";
const SANDBOX =
  "allow-scripts allow-same-origin allow-forms allow-popups allow-popups-to-escape-sandbox allow-modals allow-downloads";

async function launchAddress() {
  const { url } = await api.mail.launchWebmail();
  // The address must be a path, since API_ORIGIN is put in front of it. Anything else ends in the
  // error view with its retry button.
  if (!url.startsWith("/ferrow/")) throw new Error("邮箱连接地址不正确");
  return API_ORIGIN + url;
}

/** The frame around the mail client, which is a page of its own. */
export default function MailWorkspacePage() {
  const navigate = useNavigate();
  const [launch, setLaunch] = useState(0);
  const { data: address, error } = useLoad(launch, launchAddress, { failure: "邮箱加载失败，请重试" });
  // The launch whose page has loaded. While it differs from the current one, the loading state
  // lies behind the frame.
  const [shownLaunch, setShownLaunch] = useState<number>();
  const frame = useRef<HTMLIFrameElement>(null);
  const lastReconnect = useRef(0);
  /** The frame has asked for a new session while there was none to give. */
  const awaitsSignIn = useRef(false);
  const { token, user } = useAuth();

  useEffect(() => {
    function onMessage({ source, origin, data }: MessageEvent<MailFrameMessage | null>) {
      // Other windows can post messages here too. Only those from this very frame count, and only
      // while it shows a page of the API's origin, which is resolved against the page's address in
      // case it is relative.
      const isOurs =
        source === frame.current?.contentWindow && origin === new URL(API_ORIGIN, location.href).origin;
      if (!isOurs) return;
      if (data?.type === "mail.navigate" && data.destination === "assistant") navigate(ASSISTANT);
      if (data?.type !== "mail.reconnect") return;
      // Without a token a launch would be in vain, so the wish is noted and the effect below
      // fulfils it after the sign-in.
      if (!getAuthToken()) awaitsSignIn.current = true;
      else if (Date.now() - lastReconnect.current > RECONNECT_GAP_MS) {
        lastReconnect.current = Date.now();
        setLaunch((number) => number + 1);
      }
    }
    window.addEventListener("message", onMessage);
    return () => window.removeEventListener("message", onMessage);
  }, [navigate]);

  useEffect(() => {
    if (!token || !awaitsSignIn.current) return;
    // Cleared first, so that one request leads to one launch and a later change of the token to
    // none.
    awaitsSignIn.current = false;
    setLaunch((number) => number + 1);
  }, [token]);

  return (
    <section aria-label="邮箱工作区" className="relative h-full">
      {address ? (
        <>
          {/* Seen through the frame until that has something to show. */}
          {shownLaunch !== launch && (
            <div className="absolute inset-0">
              <LoadingState label={OPENING} />
            </div>
          )}
          <iframe
            ref={frame}
            title="邮箱功能"
            // From the start it asks for this user's mail alone: another tab may have changed the cookie.
            name={`mail-of-${user?.id}`}
            src={address}
            referrerPolicy="no-referrer"
            sandbox={SANDBOX}
            className="relative block size-full"
            // The round button would lie on its "Undo" and on its send button.
            data-hides-quick-create
            onLoad={({ currentTarget }) => {
              // Takes the loading state away, now that the frame has a page to show.
              setShownLaunch(launch);
              // Its keys work without a first click.
              if (!document.activeElement?.closest("input, textarea, [data-modal]")) currentTarget.focus();
            }}
          />
        </>
      ) : error ? (
        <div role="alert" className="h-full">
          <EmptyState
            icon={<TriangleAlert size={28} strokeWidth={1.5} />}
            title="邮箱暂时无法打开"
            action={
              <div className="flex items-center gap-4">
                <Button onClick={() => setLaunch(launch + 1)}>重试</Button>
                <Link to={ASSISTANT} className="text-accent text-sm hover:underline">
                  打开邮件 AI 助手
                </Link>
              </div>
            }
          >
            {error}
          </EmptyState>
        </div>
      ) : (
        <LoadingState label={OPENING} />
      )}
    </section>
  );
}
