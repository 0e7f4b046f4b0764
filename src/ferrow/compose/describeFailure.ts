import { hasNoAnswer } from "../core/rpc";

/** Why a mail did not go, or that nobody can say: `title` for the toast, `text` for what stays beside the message. */
export function describeFailure(error: unknown, title: string) {
  const { message } = error as Error;
  if (!hasNoAnswer(error)) return { title, message, text: `This message was not sent. ${message}` };
  const truth = "No answer came: this message may have been sent.";
  return { title: truth, message, text: `${truth} ${message}` };
}
