/*
 * Asks for the name of a new directory and, for a name of one level, whether it becomes chapter 0.
 * Both answers are local state until the form is submitted, when they go to the store's
 * createDirectory.
 */
import { KNOWLEDGE_LIMITS } from "common/knowledge";
import { useState } from "react";
import { Button, Checkbox, Field, TextInput } from "@/core/ui";
import { KBModal } from "../../shared/KBModal";
import { useBasesStore, useIsBusy } from "../state/context";

export function NewDirectoryDialog({ startsAsChapterZero }: { startsAsChapterZero: boolean }) {
  const { createDirectory, closeDialog } = useBasesStore();
  const isBusy = useIsBusy();
  const [name, setName] = useState("");
  // The prop only gives the first value. A later change of it leaves the checkbox as it is while
  // the dialog stays mounted.
  const [chapterZero, setChapterZero] = useState(startsAsChapterZero);
  return (
    <KBModal title="新建目录" busy={isBusy} onClose={closeDialog}>
      <form
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          event.preventDefault();
          void createDirectory(name, chapterZero);
        }}
      >
        <p className="text-muted text-sm">
          可以先建立空目录，再在目录中编写文章。最多支持两级，例如“产品/体验设计”。
        </p>
        <Field label="目录名称">
          {(ids) => (
            <TextInput
              {...ids}
              required
              maxLength={KNOWLEDGE_LIMITS.folder}
              placeholder="例如：产品/体验设计"
              value={name}
              onChange={({ target }) => {
                setName(target.value);
                // The checkbox disappears once the name has a slash, so its tick must go too, or a
                // hidden choice would be submitted. Deleting the slash brings the checkbox back
                // unticked.
                if (target.value.includes("/")) setChapterZero(false);
              }}
            />
          )}
        </Field>
        <footer className="flex items-center gap-2">
          {!name.includes("/") && (
            <Checkbox checked={chapterZero} onChange={setChapterZero}>
              设为第 0 章，放在目录最前面
            </Checkbox>
          )}
          <Button type="submit" kind="primary" className="ml-auto" busy={isBusy} disabled={!name.trim()}>
            创建目录
          </Button>
        </footer>
      </form>
    </KBModal>
  );
}
