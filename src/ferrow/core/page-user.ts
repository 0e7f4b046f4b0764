let userId = "";

/** Whose mail this page shows, from its start to its end. The cookie and the storage are shared with other users' tabs. */
export const pageUser = () => userId;

export function setPageUser(id: string | undefined) {
  userId ||= id ?? "";
}
