import { messages } from "../../locales";
import { Button } from "./Button";

interface ChangedElsewhereProps {
  /** What another device has stored since the editing began. */
  theirs: string;
  onKeepOwn(): void;
  onTakeTheirs(): void;
}

/** Stands beside a text that was changed here and elsewhere: neither goes before the user has chosen. */
export const ChangedElsewhere = ({ theirs, onKeepOwn, onTakeTheirs }: ChangedElsewhereProps) => (
  <div role="alert" className="rounded-md bg-warning-soft p-2.5 text-sm">
    <p className="font-medium text-warning">{messages["common.changedElsewhere.title"]()}</p>
    <p className="wrap-anywhere my-2 max-h-40 overflow-y-auto whitespace-pre-wrap">
      {theirs || messages["common.changedElsewhere.empty"]()}
    </p>
    <div className="flex flex-wrap gap-2">
      <Button variant="outline" size="xs" onClick={onKeepOwn}>
        {messages["common.changedElsewhere.keepOwn"]()}
      </Button>
      <Button variant="outline" size="xs" onClick={onTakeTheirs}>
        {messages["common.changedElsewhere.takeTheirs"]()}
      </Button>
    </div>
  </div>
);
