import type { Editor } from "@tiptap/core";
import { useState } from "react";
import { Button, isComposing, TextInput, useBackDismiss } from "@/core/ui";

export function LinkEditor({ editor, close }: { editor: Editor; close(): void }) {
  const [address, setAddress] = useState<string>(() => editor.getAttributes("link").href ?? "");
  function leave() {
    close();
    editor.commands.focus();
  }
  function applyLinkUrl() {
    const href = address.trim();
    if (/^(?:https?:\/\/|mailto:)/i.test(href))
      editor.chain().extendMarkRange("link").setLink({ href }).run();
    leave();
  }
  useBackDismiss(true, leave, 80);
  return (
    <div className="flex items-center gap-2 pb-2">
      <label htmlFor="cloud-note-link-url" className="shrink-0 text-muted text-sm">
        链接地址
      </label>
      <TextInput
        id="cloud-note-link-url"
        type="url"
        placeholder="https://"
        autoFocus
        className="min-w-0 flex-1"
        value={address}
        onChange={(event) => setAddress(event.target.value)}
        onKeyDown={(event) => {
          if (event.key !== "Enter" || isComposing(event)) return;
          event.preventDefault();
          applyLinkUrl();
        }}
      />
      <Button kind="primary" onClick={applyLinkUrl}>
        确定
      </Button>
      <Button kind="quiet" onClick={leave}>
        取消
      </Button>
    </div>
  );
}
