/**
 * Builds links into the `/ai` workspace: the query key names the purpose, and the id is encoded to
 * survive in a URL.
 */
const workspace = (key: string, id: string) => `/ai?${key}=${encodeURIComponent(id)}`;

/** Where the agent workspace takes over. */
export const handOffLink = (todoId: number) => workspace("harnessTask", `${todoId}`);
export const runLink = (runId: string) => workspace("harnessRun", runId);
export const retryLink = (runId: string) => workspace("harnessRetry", runId);
