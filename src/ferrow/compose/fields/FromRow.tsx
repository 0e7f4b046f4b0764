import type { EmailAlias } from "common/webmail";
import { useEffect, useId } from "react";
import { useSettings } from "../../core/data/settings";
import { Select } from "../../core/kit/controls";
import { aliasLabel, preferredAlias } from "../rules/outgoing";
import { useComposer, useComposerState } from "../state/context";

/** Shown where there is a choice. Unless the host has chosen the sender, it also keeps one of the aliases chosen. */
export function FromRow({ aliases, isGiven }: { aliases: EmailAlias[]; isGiven: boolean }) {
  const { store, edit } = useComposer();
  const fromEmail = useComposerState((state) => state.fromEmail);
  const preferred = preferredAlias(aliases, useSettings().data?.settings.defaultEmailAlias);
  const isAlias = aliases.some(({ email }) => email === fromEmail);
  const id = useId();

  useEffect(() => {
    if (!isGiven && !isAlias && preferred) store.setState({ fromEmail: preferred });
  }, [store, isGiven, isAlias, preferred]);

  if (aliases.length < 2) return null;
  return (
    <div className="composer-row">
      <label htmlFor={id} className="composer-row-label">
        From:
      </label>
      <Select
        id={id}
        value={isAlias ? fromEmail : ""}
        className="min-w-0 flex-1 border-0 bg-transparent pl-0 shadow-none"
        onChange={({ target }) => edit({ fromEmail: target.value })}
      >
        <option value="" disabled hidden>
          Select an email address
        </option>
        {aliases.map((alias) => (
          <option key={alias.email} value={alias.email}>
            {aliasLabel(alias)}
            {alias.primary && " · Primary"}
          </option>
        ))}
      </Select>
    </div>
  );
}
