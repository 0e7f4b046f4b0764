import type { KnowledgeSource } from "common/knowledge";
import { knowledgePreparationApi } from "@/core/api";
import { messageOf } from "@/core/messageOf";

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
      last = (await knowledgePreparationApi.upload(file)).source;
      if (last.parse_status === "failed") textless.push(file.name);
    } catch (error) {
      failures.push(`${file.name}：${messageOf(error, "上传失败")}`);
    }
  }
  return { last, textless, failures: failures.join("；") };
}
