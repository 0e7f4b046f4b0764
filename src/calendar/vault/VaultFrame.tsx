/*
 * Embeds the vault in an iframe and tells it by `postMessage` whether the app is dark or light.
 * One callback does the sending: the effect runs it when theme or address changes, and the frame
 * runs it after loading.
 */
import { useCallback, useEffect, useRef } from "react";
import { useTheme } from "@/core/theme";

/** The vault itself, kept in our theme. */
export function VaultFrame({ url }: { url: string }) {
  const frame = useRef<HTMLIFrameElement>(null);
  const { darkMode } = useTheme();
  const sendTheme = useCallback(() => {
    const message = { type: "kelvadore:vault-theme", theme: darkMode ? "dark" : "light" };
    // Names the vault's origin as the receiver: if the frame shows another origin, the browser
    // drops the message. `url` must be absolute, or `new URL` throws.
    frame.current?.contentWindow?.postMessage(message, new URL(url).origin);
  }, [darkMode, url]);
  useEffect(sendTheme, [sendTheme]);

  return (
    <iframe
      ref={frame}
      src={url}
      title="Kelvadore Bitwarden 中文密码库"
      referrerPolicy="no-referrer"
      sandbox="allow-scripts allow-same-origin allow-forms allow-modals allow-downloads allow-popups allow-popups-to-escape-sandbox"
      allow="clipboard-write"
      className="min-h-0 w-full flex-1"
      // What was sent before the vault had loaded is lost.
      onLoad={sendTheme}
    />
  );
}
