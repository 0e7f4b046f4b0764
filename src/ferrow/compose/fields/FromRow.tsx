import type { EmailAlias } from "common/webmail";
import { ChevronDown } from "lucide-react";
import { useEffect, useId } from "react";
import { useSettings } from "../../core/data/settings";
import { Select } from "../../core/kit/controls";
import { aliasLabel, preferredAlias } from "../rules/outgoing";
import { useComposer, useComposerState } from "../state/context";

const labelOf = (alias: EmailAlias) => aliasLabel(alias) + (alias.primary ? " · Primary" : "");

/** Shown where there is a choice. Unless the host has chosen the sender, it also keeps one of the aliases chosen. */
export function FromRow({ aliases, isGiven }: { aliases: EmailAlias[]; isGiven: boolean }) {
  const { store, edit } = useComposer();
  const fromEmail = useComposerState((state) => state.fromEmail);
  const preferred = preferredAlias(aliases, useSettings().data?.settings.defaultEmailAlias);
  const chosen = aliases.find(({ email }) => email === fromEmail);
  const id = useId();

  useEffect(() => {
    if (!isGiven && !chosen && preferred) store.setState({ fromEmail: preferred });
  }, [store, isGiven, chosen, preferred]);

  if (aliases.length < 2) return null;
  return (
    <div className="composer-row">
      <label htmlFor={id} className="composer-row-label">
        From:
      </label>
      {/* A phone zooms in on a list with smaller letters, so the list lies unseen over the choice. */}
      <span className="relative flex h-10 min-w-0 flex-1 items-center gap-1 rounded-md has-focus-visible:outline-2 has-focus-visible:outline-accent/40 max-md:h-11">
        <span aria-hidden className="truncate">
          {chosen ? labelOf(chosen) : "Select an email address"}
        </span>
        <ChevronDown aria-hidden className="size-3.5 shrink-0 text-faint" />
        <Select
          id={id}
          value={chosen?.email ?? ""}
          className="absolute inset-0 h-full! opacity-0"
          onChange={({ target }) => edit({ fromEmail: target.value })}
        >
          <option value="" disabled hidden />
          {aliases.map((alias) => (
            <option key={alias.email} value={alias.email}>
              {labelOf(alias)}
            </option>
          ))}
        </Select>
      </span>
    </div>
  );
}
