/** A browser storage for unit tests, which run without a browser. */
export function memoryStorage(entries: Record<string, string> = {}) {
  const values = new Map(Object.entries(entries));
  return {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
    removeItem: (key: string) => void values.delete(key),
    key: (index: number) => [...values.keys()][index] ?? null,
    get length() {
      return values.size;
    },
    /** All that it holds. */
    entries: () => Object.fromEntries(values),
  };
}

/** A call that stays open until the test answers it or lets it fail. */
export function createCall<Answer = unknown>() {
  let answer: (value: Answer) => void = () => {};
  let fail = () => {};
  const promise = new Promise<Answer>((resolve, reject) => {
    answer = resolve;
    fail = () => reject(new Error("offline"));
  });
  return { promise, answer, fail };
}
