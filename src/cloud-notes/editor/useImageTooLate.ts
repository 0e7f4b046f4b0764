import { useToast } from "@/core/ui";

/** Tells of an image whose upload ended when its editor, and so its place in the text, was gone. */
export function useImageTooLate() {
  const toast = useToast();
  return (file: File) => toast.error(`图片「${file.name}」未能插入：上传完成前已离开编辑器，请重新插入`);
}
