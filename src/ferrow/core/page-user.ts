/** The workspace names its frame so. A page that stands by itself learns its user from the session. */
let userId = /^mail-of-(\d+)$/.exec(globalThis.window?.name)?.[1] ?? "";

/** Whose mail this page shows, from its start to its end. The cookie and the storage are shared with other users' tabs. */
export const pageUser = () => userId;

export function setPageUser(id: string | undefined) {
  userId ||= id ?? "";
}
