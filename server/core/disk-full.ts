import { setTimeout as wait } from "node:timers/promises";

const CODES = ["ENOSPC", "EDQUOT", "SQLITE_FULL"];
const TRY_AGAIN_MS = 1000;

export const isDiskFull = (error: unknown) => CODES.includes((error as { code?: string } | null)?.code ?? "");

/** What the user reads of an error that is no refusal. */
export const failureText = (error: unknown, otherwise = "服务暂时异常，请稍后重试") =>
  isDiskFull(error) ? "存放数据的磁盘已满，没有保存。请先腾出空间，再重试" : otherwise;

/** For the end of long work, which would else be shown as running for ever: on a full disk, tries until there is room. */
export async function storeOnceRoom<Result>(write: () => Result, signal: AbortSignal): Promise<Result> {
  while (true) {
    try {
      return write();
    } catch (error) {
      if (!isDiskFull(error)) throw error;
      await wait(TRY_AGAIN_MS, undefined, { signal, ref: false });
    }
  }
}
