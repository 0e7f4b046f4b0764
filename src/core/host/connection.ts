const ASK_AGAIN_MS = 3000;

/** Asks once. A proxy speaks for a server that is away with a 502 or 503, as the server does while it is built anew. */
export const isServerThere = () =>
  fetch("./", { method: "HEAD", cache: "no-store" }).then(
    ({ status }) => status < 500,
    () => false,
  );

/** A returning network says so, a restarted server does not. */
function pause() {
  return new Promise<void>((resolve) => {
    const end = () => {
      window.removeEventListener("online", end);
      clearTimeout(timer);
      resolve();
    };
    const timer = setTimeout(end, ASK_AGAIN_MS);
    window.addEventListener("online", end);
  });
}

/** Resolves when the server that the page comes from answers. Calls back first when it has to wait for that. */
export async function serverAnswers(onWait?: () => void): Promise<void> {
  if (await isServerThere()) return;
  onWait?.();
  do await pause();
  while (!(await isServerThere()));
}
