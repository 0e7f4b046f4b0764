import { Button } from "../core/kit/Button";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
} from "../core/kit/dialog";
import { useComposer, useComposerState } from "./state/context";

const QUESTIONS = {
  attachment: {
    title: "Attachment Warning",
    text: "Your message mentions an attachment, but no file is attached. Send it anyway?",
    no: "Recheck",
    yes: "Send Anyway",
    act: "sendAnyway",
  },
  sent: {
    title: "Already sent",
    text: "This message has already been sent, perhaps from another window. If you send it again, your recipients get a second mail.",
    no: "Don't send",
    yes: "Send again",
    act: "sendAgain",
  },
  close: {
    title: "Close without saving?",
    text: "This message hasn't been saved as a draft (a draft needs at least one recipient). If you close it now, what you wrote will be lost.",
    no: "Keep writing",
    yes: "Close and lose it",
    act: "closeAndLose",
  },
  discard: {
    title: "Discard this draft?",
    text: "The message and its saved draft will be deleted. This can't be undone.",
    no: "Cancel",
    yes: "Discard",
    act: "discard",
  },
} as const;

/** `onAnswered` gives the focus back to the message. */
export function ComposerQuestion({ onAnswered }: { onAnswered(): void }) {
  const composer = useComposer();
  const question = useComposerState((state) => state.question);
  if (!question) return null;
  const { title, text, no, yes, act } = QUESTIONS[question];
  return (
    <Dialog open onOpenChange={() => composer.store.setState({ question: undefined })}>
      <DialogContent hideClose role="alertdialog" onCloseAutoFocus={onAnswered}>
        <DialogTitle>{title}</DialogTitle>
        <DialogDescription>{text}</DialogDescription>
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="outline" size="sm">
              {no}
            </Button>
          </DialogClose>
          <Button
            variant={question === "attachment" || question === "sent" ? "default" : "destructive"}
            size="sm"
            onClick={composer[act]}
          >
            {yes}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
