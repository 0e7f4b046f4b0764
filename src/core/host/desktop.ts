/** A build or shell update as the desktop shell finds it. */
export interface DesktopUpdateCheckResult {
  hasUpdate?: boolean;
  /** The update brings a new shell core and needs the full installer. */
  requiresReinstall?: boolean;
  targetShellVersion?: string;
  shellVersion?: string;
  remote?: { version?: string; notes?: string; update?: { size?: number } };
  local?: { version?: string };
  prepared?: { ready?: boolean; size?: number };
  preparedInstaller?: { ready?: boolean; size?: number };
  error?: string;
}

export interface DesktopActionResult {
  success?: boolean;
  willRestart?: boolean;
  error?: string;
  logPath?: string;
}

/** CSS pixels of the page's visible area; all zero hides the view. */
export interface ReaderBounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface ReaderViewState {
  status: string;
  error?: string;
}

/** The web reader that the desktop shell draws over a rectangle of the page. */
export interface EmbeddedReader {
  onState(callback: (state: ReaderViewState) => void): () => void;
  open(view: { url: string; userId: number; bounds: ReaderBounds }): Promise<unknown>;
  setBounds(bounds: ReaderBounds): Promise<unknown>;
  reload(): Promise<unknown>;
  close(): Promise<unknown>;
}

/** What the desktop shell offers the page. Older shells lack some of it, so each operation may be missing. */
export interface DesktopBridge {
  getBackendStatus?(): Promise<{ error?: string } | undefined>;
  reportRendererReady?(): unknown;
  reportRendererFailure?(reason: string): unknown;
  getVersion?(): Promise<{ version?: string } | undefined>;
  checkUpdate?(): Promise<DesktopUpdateCheckResult>;
  applyUpdate?(): Promise<DesktopActionResult>;
  forceApplyUpdate?(): Promise<DesktopActionResult>;
  openFullInstaller?(): Promise<DesktopActionResult>;
  openUpdateLog?(): unknown;
  onUpdateAvailable?(callback: (update: Record<string, unknown>) => void): (() => void) | undefined;
  onUpdateProgress?(
    callback: (progress: { progress?: number; message?: string }) => void,
  ): (() => void) | undefined;
  wereadReader?: EmbeddedReader;
}

declare global {
  interface Window {
    desktopBridge?: DesktopBridge;
    /** Set by the update card: asks the desktop shell for an update and opens the card with it. */
    __checkForUpdates?: () => Promise<DesktopUpdateCheckResult | undefined>;
  }
}

/** The desktop shell's bridge, or nothing outside that shell. */
export const desktopBridge = (): DesktopBridge | undefined => globalThis.window?.desktopBridge;
