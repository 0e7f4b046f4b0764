import { hasUnsavedWork } from "../saving";

export function assertNoUnsavedWork() {
  if (hasUnsavedWork()) throw new Error("还有内容未保存或正在同步，请保存成功后再更新。");
}
