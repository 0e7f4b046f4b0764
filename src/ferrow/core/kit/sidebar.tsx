/*
 * Provides the sidebar, which is an aside that collapses on wide screens and a sheet on phones.
 * `SidebarProvider` holds both states apart and hands them down by context, so the sidebar, its
 * trigger and its entries have to be rendered inside it. The trigger calls `toggleSidebar`, which
 * picks the state that fits the screen; only the wide one is remembered, in a cookie.
 */
import { PanelLeft } from "lucide-react";
import { Slot } from "radix-ui";
import { type ComponentProps, createContext, type ReactNode, use, useMemo, useState } from "react";
import { classes } from "@/core/ui/classes";
import { useIsMobile } from "@/core/ui/viewport";
import { usePhoneBack } from "../PhoneBack";
import { IconButton } from "./Button";
import { Sheet, SheetContent, SheetDescription, SheetTitle } from "./dialog";
import { styled } from "./styled";
import { Tooltip, TooltipContent, TooltipTrigger } from "./tooltip";

const COOKIE = "ferrow-sidebar-open";
const YEAR_SECONDS = 365 * 24 * 3600;

/**
 * Only an explicit "false" counts as closed, so a first visit without the cookie starts with the
 * sidebar open.
 */
const wasLeftOpen = () => !document.cookie.split("; ").includes(`${COOKIE}=false`);

interface SidebarState {
  /** To a strip of icons. Never on a phone, where the sidebar is a sheet. */
  isCollapsed: boolean;
  isMobile: boolean;
  openMobile: boolean;
  setOpenMobile(open: boolean): void;
  toggleSidebar(): void;
}

const SidebarContext = createContext<SidebarState | null>(null);

export function useSidebar() {
  const state = use(SidebarContext);
  // The context's default is null, so a piece outside the provider fails here with a clear message
  // rather than later on a missing property.
  if (!state) throw new Error("useSidebar must be used within a SidebarProvider.");
  return state;
}

export function SidebarProvider({ children }: { children: ReactNode }) {
  const isMobile = useIsMobile();
  // The function itself is passed, not its result, so the cookie is read at the first render only.
  const [open, setOpen] = useState(wasLeftOpen);
  const [openMobile, setOpenMobile] = useState(false);

  // Consumers render again only when one of the three values changes. All three must be
  // dependencies, because `toggleSidebar` reads them from its closure.
  const state = useMemo(() => {
    function toggleSidebar() {
      // Returns before the cookie is written: opening the sheet on a phone leaves the remembered
      // state of the wide sidebar alone.
      if (isMobile) return setOpenMobile(!openMobile);
      // `open` keeps its old value until the next render, so `!open` is the new state here and in
      // the cookie below: closing an open sidebar stores "false".
      setOpen(!open);
      // biome-ignore lint/suspicious/noDocumentCookie: the cookie store is missing on pages without TLS
      document.cookie = `${COOKIE}=${!open}; path=/; max-age=${YEAR_SECONDS}; samesite=lax`;
    }
    // A sidebar closed on a wide screen doesn't count as collapsed once the screen is narrow, so
    // the entries in the sheet show no tooltips.
    return { isCollapsed: !open && !isMobile, isMobile, openMobile, setOpenMobile, toggleSidebar };
  }, [open, openMobile, isMobile]);

  return <SidebarContext value={state}>{children}</SidebarContext>;
}

export function Sidebar({ children }: { children: ReactNode }) {
  const { isCollapsed, isMobile, openMobile, setOpenMobile } = useSidebar();
  // Stands before the branch because a hook must run at each render, whichever shape is drawn.
  usePhoneBack(openMobile, () => setOpenMobile(false));
  if (!isMobile)
    return (
      <aside data-collapsed={isCollapsed} className="mail-sidebar">
        {children}
      </aside>
    );
  // Radix expects a title and a description in each dialog; here they are there for screen readers
  // alone.
  return (
    <Sheet open={openMobile} onOpenChange={setOpenMobile}>
      <SheetContent side="left" hideClose>
        <SheetTitle className="sr-only">Navigation Menu</SheetTitle>
        <SheetDescription className="sr-only">
          Application navigation sidebar containing menu items and actions
        </SheetDescription>
        {children}
      </SheetContent>
    </Sheet>
  );
}

export function SidebarTrigger({ label, className }: { label: string; className?: string }) {
  const { toggleSidebar } = useSidebar();
  return (
    <IconButton label={label} className={className} onClick={toggleSidebar}>
      <PanelLeft />
    </IconButton>
  );
}

export const SidebarContent = styled("div", "mail-sidebar-content");
export const SidebarFooter = styled("div", "mail-sidebar-footer");
export const SidebarHeading = styled("h2", "mail-sidebar-heading");

/** Lights up as a whole when the entry in it is pointed at, or is the current page. */
export const SidebarRow = styled("div", "mail-sidebar-row");

interface MenuButtonProps extends ComponentProps<"button"> {
  /** Gives its look to its one child, such as a link. */
  asChild?: boolean;
  isActive?: boolean;
  /** Shows only while the sidebar is collapsed. */
  tooltip?: string;
}

export function SidebarMenuButton({ asChild, isActive, tooltip, className, ...rest }: MenuButtonProps) {
  const { isCollapsed } = useSidebar();
  // React leaves out an attribute that is undefined, so an inactive entry has no `aria-current` at
  // all.
  const look = {
    "aria-current": isActive ? ("page" as const) : undefined,
    className: classes("mail-sidebar-entry", className),
  };
  // `rest` comes last, so a caller can override `aria-current`. The class is not in `rest`, having
  // been merged into `look`.
  const entry = asChild ? <Slot.Root {...look} {...rest} /> : <button type="button" {...look} {...rest} />;
  // The tooltip wraps the entry only while collapsed. This changes the element's place in the
  // tree, so React mounts the entry anew when the sidebar collapses or opens, and state inside it
  // doesn't last.
  if (!tooltip || !isCollapsed) return entry;
  return (
    <Tooltip delayDuration={0}>
      <TooltipTrigger asChild>{entry}</TooltipTrigger>
      <TooltipContent side="right" sideOffset={8} variant="sidebar">
        {tooltip}
      </TooltipContent>
    </Tooltip>
  );
}
