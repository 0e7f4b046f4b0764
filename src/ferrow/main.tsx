/*
 * Starts the app in the browser: it sets the page language and theme, installs the page-wide
 * behaviours, and then renders the routes inside the router. The session is read once, before
 * rendering, and serves both the page user and the routes.
 */
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { BrowserRouter } from "react-router";
import "./index.css";
import { keepUndoInDialogs } from "@/core/keepUndoInDialogs";
import { refuseStrayClicks } from "@/core/refuseStrayClicks";
import { refuseStrayFiles } from "@/core/refuseStrayFiles";
import { writeOnAfterPress } from "@/core/writeOnAfterPress";
import { AppRoutes } from "./app/AppRoutes";
import { FollowRouter } from "./core/address";
import { keepKeysInLists } from "./core/kit/keepKeysInLists";
import { PhoneBack } from "./core/PhoneBack";
import { setPageUser } from "./core/page-user";
import { arrivedSession } from "./core/rpc/session";
import { followSystemTheme } from "./core/theme";
import { getLocale } from "./locales";

// The lang attribute takes a hyphen where the locale has an underscore; a locale other than zh_CN
// counts as English.
document.documentElement.lang = getLocale() === "zh_CN" ? "zh-CN" : "en";
followSystemTheme();
keepKeysInLists();
refuseStrayClicks();
refuseStrayFiles();
keepUndoInDialogs();
writeOnAfterPress();

const session = arrivedSession();
// Set before the render, so components can rely on it from their first draw. Without a session it
// is set to undefined.
setPageUser(session?.user?.id);

createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    {/* Without transitions the path and the keys of the address never show two different moments. */}
    <BrowserRouter basename="/ferrow" useTransitions={false}>
      <FollowRouter />
      <PhoneBack />
      <AppRoutes session={session} />
    </BrowserRouter>
  </StrictMode>,
);
