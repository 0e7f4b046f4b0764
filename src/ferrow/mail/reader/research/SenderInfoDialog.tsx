/*
 * Asks a web search about a person and shows the answer in a dialog. The question goes out as a
 * mutation when the dialog mounts, so no earlier answer is taken from the query cache. Until data
 * or an error arrives a spinner turns; then the answer is typed out, keyed by its text so that
 * another answer starts the typing afresh.
 */
import { useMutation } from "@tanstack/react-query";
import type { Recipient, WebSearchResult } from "common/webmail";
import { LoaderCircle } from "lucide-react";
import { useEffect } from "react";
import { Dialog, DialogContent, DialogTitle } from "../../../core/kit/dialog";
import { useRpc } from "../../../core/rpc";
import { TypewriterText } from "./TypewriterText";

/**
 * The domain is what follows the first "@", or empty where there is none.
 */
const senderQuery = ({ name = "", email }: Recipient) =>
  `In 50 words or less: What is the background of ${name} & ${email}, of ${email.split("@")[1] ?? ""}.
      This could be a phishing email address, indicate if the domain is suspicious, example: example.io is not a valid domain for example.com | example: example.com is a valid domain for example.com | example: examplecom.com is not a valid domain for example.com`;

/**
 * A marker such as [3] is replaced only if a source has the id "3"; other bracketed numbers stay
 * as written.
 */
const withSources = ({ text, sources }: WebSearchResult) =>
  text.replace(/\[(\d+)\]/g, (marker, number) =>
    sources.some(({ id }) => id === number) ? "SOURCE HERE" : marker,
  );

/** Asks anew each time it is shown. */
export function SenderInfoDialog({ person, onClose }: { person: Recipient; onClose(): void }) {
  const { mutate, data, error } = useMutation(useRpc().ai.webSearch.mutationOptions());
  const query = senderQuery(person);
  // The query is a string, so a new person object with the same name and address does not ask
  // again.
  useEffect(() => mutate({ query }), [mutate, query]);
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle className="wrap-anywhere">More about {person.name?.trim() || person.email}</DialogTitle>
        <div className="flex min-h-20 items-center justify-center text-sm leading-relaxed">
          {data && <TypewriterText key={data.text} text={withSources(data)} />}
          {error && (
            <p role="alert" className="text-danger">
              Error: {error.message}
            </p>
          )}
          {!data && !error && <LoaderCircle className="size-5 animate-spin text-faint" />}
        </div>
      </DialogContent>
    </Dialog>
  );
}
