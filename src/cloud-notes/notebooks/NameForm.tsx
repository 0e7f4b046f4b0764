import { Check, X } from "lucide-react";
import { useState } from "react";
import { IconButton, isComposing, TextInput, useBackDismiss } from "@/core/ui";

interface NameFormProps {
  kind: "笔记本" | "分组";
  /** The present name, when one is changed. */
  name?: string;
  submit(name: string): void;
  close(): void;
}

/** One line in which a notebook or a group gets its name. */
export function NameForm({ kind, name, submit, close }: NameFormProps) {
  const [text, setText] = useState(name ?? "");
  const isNew = name === undefined;
  useBackDismiss(true, close, 70);
  return (
    <form
      className="flex shrink-0 items-center gap-0.5 p-0.5"
      onSubmit={(event) => {
        event.preventDefault();
        if (text.trim()) submit(text.trim());
        close();
      }}
    >
      <TextInput
        autoFocus
        aria-label={`${kind}名称`}
        placeholder={`${kind}名称`}
        className="mr-0.5 min-w-0 flex-1"
        value={text}
        onChange={({ target }) => setText(target.value)}
        onFocus={({ target }) => target.select()}
        onKeyDown={(event) => event.key === "Enter" && isComposing(event) && event.preventDefault()}
      />
      <IconButton
        type="submit"
        size="sm"
        label={isNew ? "保存" : `保存${kind}名称`}
        disabled={isNew && !text.trim()}
      >
        <Check size={14} />
      </IconButton>
      <IconButton size="sm" label={isNew ? "取消" : "取消编辑"} onClick={close}>
        <X size={14} />
      </IconButton>
    </form>
  );
}
