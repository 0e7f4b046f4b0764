/*
 * Asks the server for a subject or a body and puts the answer into the composer's store. A subject
 * goes in through `edit`, as a change to the mail, while a body only becomes a `suggestion` beside
 * the text, which `dismiss` takes away. Failed requests end in a toast, and the progress flags are
 * lowered either way.
 */
import { partScripted } from "common/stand-ins";
import type { AiComposeRequest, MailMessage, Recipient } from "common/webmail";
import { toast } from "sonner";
import { rpcClient } from "../../core/rpc";
import type { ComposerStore, Edit } from "./composer-state";

/**
 * The empty array adds nothing, so a recipient without a name is left out, whereas a sender
 * without one goes by the address.
 */
const namesOf = (recipients: Recipient[]) => recipients.flatMap(({ name }) => name || []);

const asContext = (thread: MailMessage[]): AiComposeRequest["threadMessages"] =>
  thread.map(({ decodedBody, sender, to, cc, subject }) => ({
    body: decodedBody,
    from: sender.name || sender.email,
    to: namesOf(to),
    cc: namesOf(cc),
    subject,
  }));

export function createAiHelp({ getState, setState }: ComposerStore, edit: Edit) {
  async function writeSubject() {
    const message = getState().body.text.trim();
    if (!message) return void toast.error("Please enter some message content first");
    // Remembered so that the answer can be dropped if the subject is another by then.
    const former = getState().subject;
    setState({ isWritingSubject: true });
    try {
      const answer = await rpcClient.ai.generateEmailSubject.mutate({ message });
      const { text: subject, note } = partScripted(answer.subject);
      // One that was typed meanwhile is the user's own.
      if (getState().subject === former) edit({ subject });
      if (note) toast(note);
    } catch (error) {
      toast.error("Failed to generate subject", { description: (error as Error).message });
    }
    setState({ isWritingSubject: false });
  }

  /** What was typed is the instruction. */
  async function writeBody(thread: MailMessage[]) {
    if (!getState().subject.trim()) await writeSubject();
    // Read only after the wait above, or the request would miss the new subject. If none could be
    // written, the body is asked for all the same.
    const { body, subject, to, cc } = getState();
    setState({ suggestion: undefined, isWritingBody: true });
    try {
      const request = { prompt: body.text, emailSubject: subject, to, cc, threadMessages: asContext(thread) };
      setState({ suggestion: partScripted((await rpcClient.ai.compose.mutate(request)).newBody) });
    } catch (error) {
      toast.error("Failed to generate email", { description: (error as Error).message });
    }
    setState({ isWritingBody: false });
  }

  return { writeSubject, writeBody, dismiss: () => setState({ suggestion: undefined }) };
}
