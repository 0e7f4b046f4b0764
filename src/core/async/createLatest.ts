/** Against races of requests: only the answer to the latest question counts. */
export function createLatest() {
  let turn = 0;
  return {
    /** Outdates all earlier questions. The returned function tells whether this one is still the latest. */
    begin(): () => boolean {
      turn += 1;
      const own = turn;
      return () => own === turn;
    },
    /** Outdates all questions without asking a new one. */
    cancel() {
      turn += 1;
    },
  };
}
