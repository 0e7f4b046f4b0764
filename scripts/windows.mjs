const SETTINGS = /^(PORT|HOST|TZ|CLIENT_DIR|PUBLIC_URL|BOOK_CATALOG_URL|(AI|AGENT|MAIL|VAULT|VITE)_\w+)$/i;

/**
 * There `set HOST=… && npm start` leaves a blank behind the value. DATA_DIR and SECRET_KEY keep it: what was once
 * stored with it would be found no more.
 */
export function trimSettings(env) {
  for (const [name, value] of Object.entries(env)) if (SETTINGS.test(name)) env[name] = value.trim();
}

/** Gives what to do where the database's library does not load. The system's own message names the wrong file. */
export async function adviceForLibrary(load = () => import("libsql")) {
  try {
    await load();
  } catch (error) {
    if (error.code !== "ERR_DLOPEN_FAILED") throw error;
    return `The database cannot be loaded: ${error.message}
A new Windows lacks the Visual C++ runtime that it needs. Install that, then start again:
https://learn.microsoft.com/cpp/windows/latest-supported-vc-redist`;
  }
}
