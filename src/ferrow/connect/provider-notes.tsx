import { Button } from "../core/kit/Button";
import { DialogFooter } from "../core/kit/dialog";
import type { ProviderHints } from "./connect-rules";

export const ProviderNote = ({
  hints: { note, helpUrl },
  linkText,
}: {
  hints: ProviderHints;
  linkText: string;
}) =>
  note && (
    <p className="rounded-md bg-hover px-3 py-2 text-muted text-sm">
      {note}{" "}
      {helpUrl && (
        <a
          href={helpUrl}
          target="_blank"
          rel="noreferrer"
          className="whitespace-nowrap text-accent hover:underline"
        >
          {linkText}
        </a>
      )}
    </p>
  );

interface OAuthOnlyNoticeProps {
  hints: ProviderHints;
  linkText: string;
  backText: string;
  onBack(): void;
}

/** In place of the form, where no password would do. */
export const OAuthOnlyNotice = ({ hints, linkText, backText, onBack }: OAuthOnlyNoticeProps) => (
  <>
    <ProviderNote hints={hints} linkText={linkText} />
    <DialogFooter>
      <Button variant="outline" size="sm" onClick={onBack}>
        {backText}
      </Button>
    </DialogFooter>
  </>
);
