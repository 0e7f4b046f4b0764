/** What the browsers say when a file of the client is missing, mostly one of a build that has been replaced. */
const CHUNK_LOAD_FAILURE =
  /Failed to fetch dynamically imported module|Importing a module script failed|error loading dynamically imported module|Failed to load module script|Unable to preload CSS|Loading chunk \S+ failed|ChunkLoadError/i;

export const isChunkLoadError = ({ name, message }: Error) =>
  name === "ChunkLoadError" || CHUNK_LOAD_FAILURE.test(message);

function describe(value: unknown): string {
  if (typeof value === "string") return value;
  try {
    return JSON.stringify(value) || "未知页面错误";
  } catch {
    return "未知页面错误";
  }
}

/** Anything can be thrown; what is no error becomes one. */
export const toError = (value: unknown) => (value instanceof Error ? value : new Error(describe(value)));

export const makeErrorId = () => `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 7)}`;
