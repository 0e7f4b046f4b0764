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
import { CODE_ON_ITS_WAY } from "../core/kit/states";
import type { ProviderChoice } from "./ConnectSteps";

const ConnectSteps = deferred(async () => (await import("./ConnectSteps")).ConnectSteps, CODE_ON_ITS_WAY);

/** The content of a dialog. It lives while that is open, so that every opening begins with the providers. */
export function ConnectMailbox({ onDone }: { onDone(): void }) {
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
  const [{ isOpen, opening }, setState] = useState({ isOpen: false, opening: 0 });
  const onOpenChange = (isOpen: boolean) =>
    setState(({ opening }) => ({ isOpen, opening: isOpen ? opening + 1 : opening }));
  // A mailbox may be connected after its dialog was closed, and must not close the next one.
  const finish = () => setState((now) => (now.opening === opening ? { isOpen: false, opening } : now));
  return (
    <Dialog open={isOpen} onOpenChange={onOpenChange}>
      <DialogTrigger asChild onPointerEnter={ConnectSteps.prefetch} onFocus={ConnectSteps.prefetch}>
        {children}
      </DialogTrigger>
      <DialogContent hideClose className="max-w-170">
        <ConnectMailbox key={opening} onDone={finish} />
      </DialogContent>
    </Dialog>
  );
}
