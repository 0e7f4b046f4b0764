import { X } from "lucide-react";
import { type ComponentProps, type ReactNode, useRef } from "react";
import { classes } from "@/core/ui/classes";
import { IconButton } from "../core/kit/Button";
import { messages } from "../locales";
import { AwaitedFiles } from "./bar/AttachedFiles";
import { BottomBar } from "./bar/BottomBar";
import { SendFailure } from "./bar/SendFailure";
import { SentNotice } from "./bar/SentNotice";
import { ComposerQuestion } from "./ComposerQuestion";
import { fileHandlers, useComposerKeys } from "./composer-events";
import { EditorArea } from "./editor/EditorArea";
import { useComposerEditor } from "./editor/useComposerEditor";
import { FromRow } from "./fields/FromRow";
import { Recipients } from "./fields/Recipients";
import { type ReplyContext, ReplyHeader } from "./fields/ReplyHeader";
import { SubjectRow } from "./fields/SubjectRow";
import { useComposer, useComposerState } from "./state/context";

interface EmailComposerProps {
  from: Omit<ComponentProps<typeof FromRow>, "focusText">;
  replyContext?: ReplyContext;
  /** By normalised address. */
  displayNames?: ReadonlyMap<string, string>;
  className?: string;
  /** Stands above the bottom bar. */
  children?: ReactNode;
}

/** The one form of new mail, replies and forwards. It shows the composer of `ComposerContext`. */
export function EmailComposer({ from, replyContext, displayNames, className, children }: EmailComposerProps) {
  const composer = useComposer();
  const frame = useRef<HTMLElement>(null);
  const isReply = replyContext !== undefined;
  const placeholder = isReply ? "Write your reply…" : "Start your email here";
  const editor = useComposerEditor({ placeholder, autofocus: isReply });
  const isSending = useComposerState((state) => state.isSending);
  useComposerKeys(frame, composer);

  return (
    <section
      ref={frame}
      data-composer
      aria-label="Email composer"
      className={classes(
        "@container flex max-h-125 w-full max-w-187.5 flex-col overflow-hidden rounded-xl border border-line-strong bg-raised contain-content",
        className,
      )}
      {...fileHandlers(composer)}
    >
      {replyContext && <ReplyHeader {...replyContext} />}
      <div className="flex min-h-0 grow flex-col overflow-y-auto *:shrink-0">
        {/* What is changed now would not be in the mail that is on its way. */}
        <fieldset disabled={isSending} className="contents *:shrink-0">
          {/* Shown last, but first by Tab: after the subject one types on, and letters would choose another sender. */}
          <FromRow {...from} focusText={() => editor.view.focus()} />
          <Recipients displayNames={displayNames} takesFocus={!isReply}>
            {!isReply && (
              <IconButton label={messages["common.actions.close"]()} onClick={composer.close}>
                <X />
              </IconButton>
            )}
          </Recipients>
          {(!isReply || replyContext.mode === "forward") && <SubjectRow />}
        </fieldset>
        <EditorArea editor={editor} className={classes("order-1", isReply ? "min-h-24" : "min-h-50")} />
      </div>
      {children}
      <SentNotice />
      <SendFailure />
      <AwaitedFiles />
      <BottomBar editor={editor} />
      <ComposerQuestion onAnswered={() => editor.isDestroyed || editor.commands.focus()} />
    </section>
  );
}
