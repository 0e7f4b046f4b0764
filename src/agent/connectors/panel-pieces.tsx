/*
 * Building blocks shared by the connector panels: a titled section, links styled as buttons, and a
 * pair of selects for where collected material is filed. The selects keep no state of their own.
 * They show the target they are given and report a complete new one, which the owner has to pass
 * back in. firstSectionOf keeps the two halves of a target in step when the space changes.
 */
import type { FilingTarget } from "common/connectors";
import type { KnowledgeMeta } from "common/knowledge";
import { ExternalLink } from "lucide-react";
import type { ReactNode } from "react";
import { Link } from "react-router";
import { buttonLook, Field, OutsideLink, outsideAddress, Select } from "@/core/ui";

interface PanelSectionProps {
  title: string;
  badge?: ReactNode;
  text?: string;
  actions?: ReactNode;
  children?: ReactNode;
}

/** Sections that follow each other are parted by a hairline. */
export const PanelSection = ({ title, badge, text, actions, children }: PanelSectionProps) => (
  <section aria-label={title} className="space-y-3 border-line [section+&]:border-t [section+&]:pt-5">
    <header className="flex flex-wrap items-start gap-x-4 gap-y-2">
      <div className="min-w-0 flex-1 basis-64 space-y-1">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <h3 className="font-semibold text-lg">{title}</h3>
          {badge}
        </div>
        {text && <p className="text-muted text-sm">{text}</p>}
      </div>
      {actions && <div className="flex gap-2">{actions}</div>}
    </header>
    {children}
  </section>
);

export const ServiceLink = ({ to, children }: { to: string; children: ReactNode }) => (
  <OutsideLink href={outsideAddress(to)} className={buttonLook()}>
    {children}
    <ExternalLink size={13} className="text-faint" />
  </OutsideLink>
);

export const KnowledgeLink = () => (
  <Link to="/knowledge" className={buttonLook()}>
    打开知识整理
  </Link>
);

/**
 * The key into meta is made from the space, so "work" reads the first entry of work_sections.
 * Without meta, or with an empty list, the section becomes the empty text.
 */
export const firstSectionOf = (
  meta: KnowledgeMeta | undefined,
  space: FilingTarget["target_space"],
): FilingTarget => ({
  target_space: space,
  target_section: meta?.[`${space}_sections`][0] ?? "",
});

interface FilingFieldsProps {
  /**
   * While this is undefined, the section select has no options to offer.
   */
  meta: KnowledgeMeta | undefined;
  target: FilingTarget;
  /**
   * Receives the whole target, not just the half that was changed.
   */
  onChange(target: FilingTarget): void;
}

/**
 * A new space also replaces the section, since the old one may not exist in the other space's
 * list. A new section keeps the space. A space value other than "work" counts as "personal", which
 * narrows the select's plain string to the two allowed values.
 */
export function FilingFields({
  meta,
  target: { target_space, target_section },
  onChange,
}: FilingFieldsProps) {
  return (
    <div className="grid min-w-0 flex-1 basis-64 grid-cols-2 gap-3">
      <Field label="归属">
        {(ids) => (
          <Select
            {...ids}
            value={target_space}
            onChange={({ target }) =>
              onChange(firstSectionOf(meta, target.value === "work" ? "work" : "personal"))
            }
          >
            <option value="personal">个人 wiki</option>
            <option value="work">工作 wiki</option>
          </Select>
        )}
      </Field>
      <Field label="默认模块">
        {(ids) => (
          <Select
            {...ids}
            value={target_section}
            onChange={({ target }) => onChange({ target_space, target_section: target.value })}
          >
            {meta?.[`${target_space}_sections`].map((section) => (
              <option key={section}>{section}</option>
            ))}
          </Select>
        )}
      </Field>
    </div>
  );
}
