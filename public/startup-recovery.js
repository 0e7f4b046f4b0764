// Guards the first seconds of the client. A page that stays blank is fetched afresh once; after that it says what
// to do. It has to work when nothing else of the client does, so it uses no other file, not even a stylesheet.
(() => {
  const RECOVERY_QUERY = "_startup_recover";
  /** Set while one automatic recovery has been made in this tab and no start has succeeded since. */
  const MARKER = "desktop-startup-recovery";
  const VISIBLE =
    'button, input, textarea, select, img, svg, canvas, video, [role="progressbar"], [role="alert"], [role="status"]';
  const isDesktopClient = Boolean(window.desktopBridge);
  const WATCHDOG_MS = isDesktopClient ? 12000 : 6000;

  let rendererReady = false;
  let recoveryStarted = false;

  function rootIsVisiblyRendered() {
    const root = document.getElementById("root");
    if (!root?.firstElementChild) return false;
    // biome-ignore lint/performance/useDomNodeTextContent: hidden text is nothing to see
    return Boolean((root.innerText || root.textContent).trim() || root.querySelector(VISIBLE));
  }

  const applicationIsReady = () => rootIsVisiblyRendered() && (rendererReady || !isDesktopClient);

  /** Gives nothing when the storage is switched off. */
  function withStorage(action) {
    try {
      return action(sessionStorage);
    } catch {
      return undefined;
    }
  }
  const forgetRecovery = () => withStorage((storage) => storage.removeItem(MARKER));

  async function clearCacheStorage() {
    if (!window.caches) return;
    const names = await caches.keys();
    await Promise.all(names.map((name) => caches.delete(name)));
  }

  async function removeServiceWorkers() {
    if (!navigator.serviceWorker) return;
    const registrations = await navigator.serviceWorker.getRegistrations();
    await Promise.all(registrations.map((registration) => registration.unregister()));
  }

  const clearWebCaches = () =>
    Promise.all([clearCacheStorage().catch(() => {}), removeServiceWorkers().catch(() => {})]);

  function startRecovery(reason) {
    if (recoveryStarted || applicationIsReady()) return;
    recoveryStarted = true;

    // Two parties that reload the same window would undo each other's work.
    const bridge = window.desktopBridge;
    if (isDesktopClient && bridge?.reportRendererFailure) {
      showRecovery("检测到页面未完成渲染，客户端正在自动修复…", false);
      bridge.reportRendererFailure(reason);
      return;
    }

    const remembered = withStorage((storage) => {
      const value = storage.getItem(MARKER);
      storage.setItem(MARKER, "1");
      return value === "1";
    });
    // Without a storage the address has to remember, or a page that stays blank would reload for ever.
    const alreadyTried = remembered ?? new URLSearchParams(location.search).has(RECOVERY_QUERY);
    if (alreadyTried && reason !== "manual") {
      showRecovery("应用入口没有完成渲染。请点击下方按钮重试；登录状态和个人数据不会被清除。", true);
      return;
    }
    showRecovery("检测到空白页面，正在清理损坏的页面缓存并重新载入最新版…", false);
    clearWebCaches().then(() => {
      const address = new URL(location.href);
      address.searchParams.set(RECOVERY_QUERY, String(Date.now()));
      location.replace(address);
    });
  }

  function retry() {
    forgetRecovery();
    document.getElementById("root")?.replaceChildren();
    recoveryStarted = false;
    startRecovery("manual");
  }

  function element(tag, style, ...content) {
    const created = document.createElement(tag);
    created.style.cssText = style;
    created.append(...content);
    return created;
  }

  function showRecovery(message, allowRetry) {
    const root = document.getElementById("root");
    if (!root) return;
    const dark = document.documentElement.classList.contains("dark");
    const [page, card, line, ink, muted, accent, onAccent] = dark
      ? ["#17181d", "#1c1d23", "#2c2e37", "#e9eaf0", "#b0b3c0", "#8fa8ff", "#141830"]
      : ["#ffffff", "#ffffff", "#e7e7ec", "#1c1d24", "#575a68", "#3a5fd0", "#ffffff"];

    const content = [
      element(
        "h1",
        "margin: 0; font-size: 18px; line-height: 26px; font-weight: 600",
        allowRetry ? "客户端页面加载失败" : "正在修复客户端页面",
      ),
      element("p", `margin: 8px 0 0; color: ${muted}; text-wrap: balance`, message),
    ];
    if (allowRetry) {
      const button = element(
        "button",
        `margin: 20px 0 0; padding: 0 20px; height: 44px; border: 0; border-radius: 8px; cursor: pointer;
        background: ${accent}; color: ${onAccent}; font: inherit; font-weight: 500`,
        "清理缓存并重试",
      );
      button.type = "button";
      button.addEventListener("click", retry);
      content.push(button);
    }

    const screen = element(
      "div",
      `position: fixed; inset: 0; display: flex; overflow: auto; padding: 16px; box-sizing: border-box;
      background: ${page}; color: ${ink}; color-scheme: ${dark ? "dark" : "light"};
      font: 14px/22px "PingFang SC", "HarmonyOS Sans SC", "Microsoft YaHei", "Noto Sans CJK SC", system-ui, sans-serif`,
      element(
        "div",
        `margin: auto; width: 100%; max-width: 440px; padding: 28px; box-sizing: border-box;
        background: ${card}; border: 1px solid ${line}; border-radius: 14px; text-align: center`,
        ...content,
      ),
    );
    screen.setAttribute("role", allowRetry ? "alert" : "status");
    root.replaceChildren(screen);
  }

  // Files that fail to load tell nobody but listeners of the capture phase.
  window.addEventListener(
    "error",
    ({ target }) => {
      if (!(target instanceof Element) || !/^(script|link)$/i.test(target.tagName)) return;
      // The content policy refuses what a proxy puts into the page.
      const address = String(target.src || target.href);
      const isForeign = /^https?:/.test(address) && !address.startsWith(`${location.origin}/`);
      if (!isForeign) setTimeout(startRecovery, 0, "asset");
    },
    true,
  );
  window.addEventListener("unhandledrejection", () => setTimeout(startRecovery, 0, "promise"));
  window.addEventListener("brenlow:renderer-ready", () => {
    rendererReady = true;
  });
  document.addEventListener("DOMContentLoaded", () => {
    setTimeout(() => {
      // The card of a running recovery is no sign of a start that succeeded.
      if (recoveryStarted) return;
      if (applicationIsReady()) forgetRecovery();
      else startRecovery("watchdog");
    }, WATCHDOG_MS);
  });
})();
