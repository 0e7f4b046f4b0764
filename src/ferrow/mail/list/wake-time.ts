const twoDigits = (number: number) => String(number).padStart(2, "0");

/** A moment as date and time fields hold it, in local time. */
export const fieldsOf = (moment: Date) => ({
  date: `${moment.getFullYear()}-${twoDigits(moment.getMonth() + 1)}-${twoDigits(moment.getDate())}`,
  time: `${twoDigits(moment.getHours())}:${twoDigits(moment.getMinutes())}`,
});

/** An empty field stands for now. Undefined unless the moment is still to come. */
export function wakeTimeOf(date: string, time: string, now: Date) {
  const current = fieldsOf(now);
  const moment = new Date(`${date || current.date}T${time || current.time}`);
  return moment > now ? moment : undefined;
}
