import { format, isSameDay, isValid, parseISO, subDays } from "date-fns";

const DAY = "yyyy年M月d日";
const MOST_READ = 100_000;

interface Property {
  value: string;
  /** The zone that its time is given in, where it names one. */
  zone?: string;
}

/** The properties of its first event, which stand before its reminders. */
function propertiesOf(calendar: string) {
  const unfolded = calendar.slice(0, MOST_READ).replace(/\r?\n[ \t]|\r/g, "");
  const [, following = ""] = unfolded.split(/^BEGIN:VEVENT$/im, 2);
  const [event = ""] = following.split(/^(?:BEGIN|END):/im, 1);
  const properties = new Map<string, Property>();
  for (const line of event.split("\n")) {
    const [, name, parameters = "", value = ""] =
      /^([\w-]+)((?:;[\w-]+=(?:"[^"]*"|[^";:])*)*):(.*)$/.exec(line) ?? [];
    const [, zone] = /;TZID="?([^";]+)/i.exec(parameters) ?? [];
    if (name) properties.set(name.toUpperCase(), { value, zone });
  }
  return properties;
}

const textOf = (property?: Property) =>
  (property?.value ?? "").replace(/\\(.)/g, (_, sign) => (/n/i.test(sign) ? "\n" : sign)).trim();

/** Its zone is always named: the reader may live in another one than the server. */
function timeText(start?: Property, end?: Property) {
  const from = parseISO(start?.value ?? "");
  if (!start || !isValid(from)) return "";
  const until = parseISO(end?.value ?? "");
  if (!start.value.includes("T")) {
    const lastDay = subDays(until, 1);
    return format(from, DAY) + (lastDay > from ? ` – ${format(lastDay, DAY)}` : "");
  }
  const zone = start.value.endsWith("Z") ? format(from, "O") : start.zone;
  const ending = until > from ? ` – ${format(until, isSameDay(from, until) ? "HH:mm" : `${DAY} HH:mm`)}` : "";
  return `${format(from, `${DAY} HH:mm`)}${ending}${zone ? `（${zone}）` : ""}`;
}

/** What an invitation says that came as a calendar file alone. */
export function invitationText(calendar: string) {
  const event = propertiesOf(calendar);
  const time = timeText(event.get("DTSTART"), event.get("DTEND"));
  const place = textOf(event.get("LOCATION"));
  const isOff = /^cancelled$/i.test(textOf(event.get("STATUS")));
  const facts = [
    isOff && "已取消",
    textOf(event.get("SUMMARY")),
    time && `时间：${time}`,
    place && `地点：${place}`,
  ];
  return [facts.filter(Boolean).join("\n"), textOf(event.get("DESCRIPTION"))].filter(Boolean).join("\n\n");
}
