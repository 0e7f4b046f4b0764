import { type FormEvent, useState } from "react";
import { toast } from "sonner";
import { useOptimisticActions } from "../../core/actions/useOptimisticActions";
import { Button } from "../../core/kit/Button";
import { Input, Label } from "../../core/kit/controls";
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from "../../core/kit/dialog";
import { targetsOf } from "./selection";
import { fieldsOf, wakeTimeOf } from "./wake-time";

export function ThreadSnoozeDialog({ threadId, onClose }: { threadId: string; onClose(): void }) {
  const { optimisticSnooze } = useOptimisticActions();
  const [now] = useState(() => fieldsOf(new Date()));
  const [date, setDate] = useState(now.date);
  const [time, setTime] = useState(now.time);

  function confirm(event: FormEvent) {
    event.preventDefault();
    const wakeAt = wakeTimeOf(date, time, new Date());
    if (!wakeAt) return void toast.error("Please choose a future date and time.");
    optimisticSnooze(targetsOf(threadId), wakeAt);
    onClose();
  }

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogTitle>Snooze until…</DialogTitle>
        <DialogDescription>Select date and time you'd like this email to return.</DialogDescription>
        <form noValidate onSubmit={confirm} className="flex flex-col gap-4">
          <Label className="mail-form-item">
            Date
            <Input type="date" min={now.date} value={date} onChange={({ target }) => setDate(target.value)} />
          </Label>
          <Label className="mail-form-item">
            Time ({Intl.DateTimeFormat().resolvedOptions().timeZone})
            <Input type="time" value={time} onChange={({ target }) => setTime(target.value)} />
          </Label>
          <DialogFooter>
            <Button variant="outline" size="sm" onClick={onClose}>
              Cancel
            </Button>
            <Button type="submit" size="sm">
              Snooze
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
