import { createStore } from "zustand/vanilla";

export type ToastType = "success" | "error" | "info" | "warning";

export interface ToastAction {
  label: string;
  onClick(): void;
}

export interface Toast {
  id: number;
  type: ToastType;
  message: string;
  action?: ToastAction;
}

/** The messages on show, oldest first. */
export function createToasts() {
  const list = createStore<Toast[]>(() => []);
  const remove = (id: number) => list.setState((toasts) => toasts.filter((toast) => toast.id !== id), true);

  /** A duration of 0 keeps the toast until it is closed. Gives the function that closes it. */
  function toast(message: string, type: ToastType = "info", duration = 3000, action?: ToastAction) {
    const id = Date.now() + Math.random();
    list.setState((toasts) => [...toasts, { id, type, message, action }], true);
    if (duration > 0) setTimeout(() => remove(id), duration);
    return () => remove(id);
  }

  return {
    list,
    remove,
    toast,
    success: (message: string, action?: ToastAction): void =>
      void toast(message, "success", action ? 6000 : 3000, action),
    error: (message: string): void => void toast(message, "error"),
    info: (message: string): void => void toast(message, "info"),
    warning: (message: string): void => void toast(message, "warning"),
  };
}

export type Toasts = ReturnType<typeof createToasts>;
