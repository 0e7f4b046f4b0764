/**
 * For an act that may come too early and is then lost: does it until it has worked. Each time it gets twice as long to
 * show that, so that no machine is too slow.
 */
export async function tryAgain(act: (patience: { timeout: number }) => Promise<unknown>) {
  for (let timeout = 2000; ; timeout *= 2) {
    try {
      return await act({ timeout });
    } catch (error) {
      if (timeout > 60_000) throw error;
    }
  }
}
