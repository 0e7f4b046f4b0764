import { fork } from "node:child_process";
import { getPriority, setPriority } from "node:os";
import { fileURLToPath } from "node:url";
import { createJobs } from "../../core/jobs";
import { type Format, type Reading, type Report, Unreadable } from "./reading";

const PROCESS = fileURLToPath(new URL("./reading-process.mjs", import.meta.url));
/** A busy machine takes its time to load the libraries, and the file is not at fault. */
const START_MINUTES = 5;

interface Bounds {
  seconds?: number;
  megabytes?: number;
}

const queue = createJobs<symbol>({ atOnce: 3, atOnceEach: 2 });

/** Where processors are scarce, requests come first. */
function giveWay(pid: number) {
  try {
    setPriority(pid, Math.min(19, getPriority() + 5));
  } catch {
    // It reads just as well without.
  }
}

function readInProcess(format: Format, bytes: Buffer, { seconds = 30, megabytes = 512 }: Bounds) {
  const child = fork(PROCESS, [format, `${megabytes}`], {
    execArgv: [],
    serialization: "advanced",
    stdio: ["ignore", "ignore", "ignore", "ipc"],
  });
  // At once: the threads that it starts inherit this, and one that runs already would keep its own priority.
  if (child.pid) giveWay(child.pid);
  let timer: NodeJS.Timeout | undefined;
  return new Promise<Reading>((resolve, reject) => {
    const fail = (reason: string) => reject(new Unreadable(reason));
    let suddenEnd = "读取程序未能启动，请稍后重试";
    timer = setTimeout(fail, START_MINUTES * 60_000, suddenEnd);
    child.on("error", () => fail(suddenEnd));
    child.on("close", () => fail(suddenEnd));
    child.on("message", (report: Report) => {
      if (report !== "ready") return "failure" in report ? fail(report.failure) : resolve(report);
      suddenEnd = "内容展开后过大，超出内存上限，已停止读取";
      clearTimeout(timer);
      timer = setTimeout(fail, seconds * 1000, `读取超过 ${seconds} 秒，已停止`);
      child.send(bytes);
    });
  }).finally(() => {
    clearTimeout(timer);
    child.kill("SIGKILL");
  });
}

/** In a process of its own with bounds on time and memory, so that no file can hold up the server. */
export const readApart = (user: number, format: Format, bytes: Buffer, bounds: Bounds = {}) =>
  new Promise<Reading>((resolve, reject) =>
    queue.start(Symbol(), user, async () => {
      try {
        resolve(await readInProcess(format, bytes, bounds));
      } catch (error) {
        reject(error);
      }
    }),
  );
