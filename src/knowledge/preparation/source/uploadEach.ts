import type { KnowledgeSource } from "common/knowledge";
import { newId } from "common/new-id";
import { knowledgePreparationApi } from "@/core/api";
import { messageOf } from "@/core/messageOf";

/** The answer to an upload may be lost. Sent again, the same file is no second source. */
const keys = new WeakMap<File, string>();

function keyOf(file: File) {
  const key = keys.get(file) ?? newId();
  keys.set(file, key);
  return key;
}

/**
 * One file after the other; one that fails holds up none of the rest. `failures` is empty when all arrived, and
 * `textless` names those that arrived without a text that could be read.
 */
export async function uploadEach(files: File[]) {
  const failures: string[] = [];
  const textless: string[] = [];
  let last: KnowledgeSource | undefined;
  for (const file of files) {
    try {
      last = (await knowledgePreparationApi.upload(file, keyOf(file))).source;
      if (last.parse_status === "failed") textless.push(file.name);
    } catch (error) {
      failures.push(`${file.name}：${messageOf(error, "上传失败")}`);
    }
  }
  return { last, textless, failures: failures.join("；") };
}
