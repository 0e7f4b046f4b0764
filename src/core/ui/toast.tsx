import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from "lucide-react";
import { createContext, type ReactNode, useContext, useRef, useState } from "react";
import { useStore } from "zustand";
import { classes } from "./classes";
import { LAYERS } from "./layers";
import { createToasts, type Toast, type Toasts, type ToastType } from "./toasts";
import { TOAST_EDGES, useToastPlace } from "./useToastPlace";

const Context = createContext<Toasts | null>(null);

export type ToastContext = Omit<Toasts, "list" | "remove">;

export function useToast(): ToastContext {
  const toasts = useContext(Context);
  if (!toasts) throw new Error("useToast must be used within ToastProvider");
  return toasts;
}

export function ToastProvider({ children }: { children: ReactNode }) {
  const [toasts] = useState(createToasts);
  return (
    <Context value={toasts}>
      {children}
      <ToastStack toasts={toasts} />
    </Context>
  );
}

const KINDS: Record<ToastType, { icon: typeof Info; surface: string; ink: string }> = {
  success: { icon: CircleCheck, surface: "bg-success-soft border-success/25", ink: "text-success" },
  error: { icon: CircleAlert, surface: "bg-danger-soft border-danger/25", ink: "text-danger" },
  info: { icon: Info, surface: "bg-accent-soft border-accent/25", ink: "text-accent" },
  warning: { icon: TriangleAlert, surface: "bg-warning-soft border-warning/25", ink: "text-warning" },
};

function ToastStack({ toasts }: { toasts: Toasts }) {
  const shown = useStore(toasts.list);
  const stack = useRef<HTMLDivElement>(null);
  const place = useToastPlace(stack, shown);
  return (
    <div
      ref={stack}
      // Firefox passes on only what comes into a region that stands already.
      aria-live="polite"
      style={{
        zIndex: LAYERS.toasts.zIndex,
        paddingTop: `calc(env(safe-area-inset-top) + ${TOAST_EDGES.top}px)`,
        paddingBottom: `calc(env(safe-area-inset-bottom) + ${TOAST_EDGES.bottom}px)`,
      }}
      className={classes(
        "pointer-events-none fixed inset-x-0 top-[var(--mobile-viewport-top,0px)] flex h-[var(--mobile-viewport-height,100dvh)] flex-col items-center gap-2 px-4",
        place === "bottom" && "justify-end",
      )}
    >
      {shown.map((toast) => (
        <ToastRow key={toast.id} toast={toast} onClose={() => toasts.remove(toast.id)} />
      ))}
    </div>
  );
}

function ToastRow({ toast, onClose }: { toast: Toast; onClose(): void }) {
  const { type, message, action } = toast;
  const { icon: Icon, surface, ink } = KINDS[type];
  return (
    <div
      role={type === "error" ? "alert" : "status"}
      className={classes(
        "starting:-translate-y-3 flex min-h-10 max-w-md shrink-0 items-center gap-2.5 rounded-lg border py-1 pr-1 pl-3 text-ink text-sm shadow-floating transition duration-160 ease-out starting:opacity-0",
        surface,
        // What only says that all went well holds up no click on what it lies over. Other texts may be copied.
        (type !== "success" || action) && "pointer-events-auto",
      )}
    >
      <Icon size={16} className={classes("shrink-0", ink)} />
      <span className="wrap-anywhere min-w-0 whitespace-pre-line py-1">{message}</span>
      {action && (
        <button
          type="button"
          onClick={() => {
            onClose();
            action.onClick();
          }}
          className={classes(
            "h-8 shrink-0 rounded-md px-2 font-medium hover:bg-ink/6 active:bg-ink/10 max-md:h-11",
            ink,
          )}
        >
          {action.label}
        </button>
      )}
      <button
        type="button"
        aria-label="关闭"
        onClick={onClose}
        className="pointer-events-auto inline-flex size-8 shrink-0 items-center justify-center rounded-md text-muted hover:bg-ink/6 hover:text-ink active:bg-ink/10 max-md:size-11"
      >
        <X size={14} />
      </button>
    </div>
  );
}
