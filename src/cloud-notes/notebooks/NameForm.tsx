import { newId } from "common/new-id";
import { Check, X } from "lucide-react";
import { useState } from "react";
import { useAction } from "@/core/async";
import { useFormGuard } from "@/core/saving";
import { IconButton, isComposing, TextInput, useBackDismiss } from "@/core/ui";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";

interface NameFormProps {
  kind: "笔记本" | "分组";
  /** The present name, when one is changed. */
  name?: string;
  /** True once the name is stored. Until then the form stays, and so does the idempotency key: a name may be corrected. */
  submit(name: string, key: string): Promise<boolean>;
  close(): void;
}

/** Once: whoever comes back to the field goes on with what they typed. */
const markWhole = (field: HTMLInputElement | null) => field?.select();

/** One line in which a notebook or a group gets its name. Closed by a back gesture, it keeps what was typed. */
export function NameForm({ kind, name, submit, close }: NameFormProps) {
  const { setState } = useCloudNotesStore();
  const place = `${kind} ${name ?? ""}`;
  const text = useCloudNotes((state) => state.typedNames[place] ?? name ?? "");
  const setText = (typed?: string) =>
    setState(({ typedNames }) => ({ typedNames: { ...typedNames, [place]: typed } }));
  const isNew = name === undefined;
  const [key] = useState(newId);
  const { run, isBusy } = useAction();
  useFormGuard(!isBusy && text.trim() !== "" && text.trim() !== name, `「${text}」尚未保存，确定放弃吗？`);
  useBackDismiss(true, close, 70);

  function finish() {
    setText(undefined);
    close();
  }

  return (
    <form
      className="flex shrink-0 items-center gap-0.5 p-0.5"
      onSubmit={(event) => {
        event.preventDefault();
        run(async () => {
          if (!text.trim() || (await submit(text.trim(), key))) finish();
        });
      }}
    >
      <TextInput
        autoFocus
        aria-label={`${kind}名称`}
        placeholder={`${kind}名称`}
        className="mr-0.5 min-w-0 flex-1"
        value={text}
        readOnly={isBusy}
        onChange={({ target }) => setText(target.value)}
        ref={markWhole}
        onKeyDown={(event) => event.key === "Enter" && isComposing(event) && event.preventDefault()}
      />
      <IconButton
        type="submit"
        size="sm"
        label={isNew ? "保存" : `保存${kind}名称`}
        disabled={isBusy || (isNew && !text.trim())}
      >
        <Check size={14} />
      </IconButton>
      <IconButton size="sm" label={isNew ? "取消" : "取消编辑"} onClick={finish}>
        <X size={14} />
      </IconButton>
    </form>
  );
}
