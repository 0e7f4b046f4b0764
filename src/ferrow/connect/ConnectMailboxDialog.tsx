import { X } from "lucide-react";
import { type ReactElement, useState } from "react";
import { deferred } from "../core/deferred";
import { IconButton } from "../core/kit/Button";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogTitle,
  DialogTrigger,
} from "../core/kit/dialog";
import { Waiting } from "../core/kit/states";
import type { ProviderChoice } from "./ConnectSteps";

const ConnectSteps = deferred(
  async () => (await import("./ConnectSteps")).ConnectSteps,
  <Waiting>加载中…</Waiting>,
);

/** Lives while the dialog is open, so that every opening begins with the providers. */
function Content({ onDone }: { onDone(): void }) {
  const [choice, setChoice] = useState<ProviderChoice>();
  return (
    <>
      <DialogTitle>
        {choice ? `连接${choice === "custom" ? "其他邮箱" : choice.name}` : "添加邮箱"}
      </DialogTitle>
      <DialogDescription>
        {choice ? "连接后即可在这里收发邮件，支持添加多个邮箱。" : "选择邮箱服务商，自动填写服务器信息。"}
      </DialogDescription>
      <ConnectSteps choice={choice} onChoose={setChoice} onDone={onDone} />
      <DialogClose asChild>
        <IconButton label="关闭添加邮箱" className="absolute top-3 right-3">
          <X />
        </IconButton>
      </DialogClose>
    </>
  );
}

/** `children` is the button that opens it. */
export function ConnectMailboxDialog({ children }: { children: ReactElement }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <Dialog open={isOpen} onOpenChange={setOpen}>
      <DialogTrigger asChild onPointerEnter={ConnectSteps.prefetch} onFocus={ConnectSteps.prefetch}>
        {children}
      </DialogTrigger>
      <DialogContent hideClose className="max-w-170">
        <Content onDone={() => setOpen(false)} />
      </DialogContent>
    </Dialog>
  );
}
