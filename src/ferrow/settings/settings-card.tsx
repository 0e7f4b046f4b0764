/*
 * Building blocks that settings pages are laid out with: sections with a heading and footer,
 * smaller headers, cards, and rows that join a title to a control. They keep no state. A row and
 * its control agree on ids through `controlId` alone, from which descriptionIdOf derives the id of
 * the description.
 */
import type { LucideIcon } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { classes } from "@/core/ui/classes";
import { styled } from "../core/kit/styled";

interface Heading {
  title: string;
  description?: string;
  action?: ReactNode;
}

export const Description = styled("p", "text-muted text-sm");

type SectionProps = Heading & ComponentProps<"section"> & { footer?: ReactNode };

/**
 * `title` is taken out of `rest`, so it becomes the heading and not the tooltip of the section
 * element. `rest` still holds the caller's className; the merged one has to follow the spread, or
 * the caller's would replace the base classes.
 */
export const SettingsSection = ({ title, description, action, footer, children, ...rest }: SectionProps) => (
  <section {...rest} className={classes("flex w-full flex-col gap-5", rest.className)}>
    <header className="flex items-start justify-between gap-4">
      <div className="min-w-0">
        <h1 className="font-semibold text-xl">{title}</h1>
        {description && <Description>{description}</Description>}
      </div>
      {action && <div className="shrink-0">{action}</div>}
    </header>
    {children}
    {footer && <div className="flex justify-end border-line border-t pt-4">{footer}</div>}
  </section>
);

export const SettingsSectionHeader = (props: Heading & { className?: string }) => (
  <div className={classes("flex items-end justify-between gap-4", props.className)}>
    <div className="min-w-0">
      <h3 className="font-medium">{props.title}</h3>
      {props.description && <Description>{props.description}</Description>}
    </div>
    {props.action && <div className="shrink-0">{props.action}</div>}
  </div>
);

/**
 * `divide-y` draws its lines between direct children, so rows wrapped in one more element would
 * lose the lines between them.
 */
export const SettingsGroup = styled("div", "mail-settings-card divide-y divide-line");
export const SettingsEmptyState = styled("p", "mail-settings-card px-4 py-12 text-center text-muted text-sm");

/**
 * `ml-auto` keeps the buttons at the right edge whether or not there is a hint.
 */
export const SettingsFooter = ({ hint, children }: { hint?: string; children: ReactNode }) => (
  <div className="flex flex-wrap items-center gap-2 pt-1">
    {hint && <Description>{hint}</Description>}
    <div className="ml-auto flex gap-2">{children}</div>
  </div>
);

/**
 * `*:size-4` sizes the direct child, so the icon inside needs no size of its own.
 */
const SettingsIcon = styled(
  "span",
  "grid size-8 shrink-0 place-content-center rounded-md border border-line bg-page text-muted *:size-4",
);

interface RowProps {
  title: string;
  description?: string;
  /** Of the control that the title names. */
  controlId: string;
  icon?: LucideIcon;
  /** On a narrow screen the control stands under its title. */
  stacks?: boolean;
  children: ReactNode;
}

/** The control is described by it: `aria-describedby`. */
export const descriptionIdOf = (controlId: string) => `${controlId}-description`;

/**
 * The control in `children` must carry `controlId` as its id, or the label points at nothing. The
 * label's `after:inset-0` layer fills the nearest positioned box, the `relative` div; the control
 * stands outside that div, so the layer does not cover it. Without `stacks` the data attribute is
 * left out altogether.
 */
export const SettingsRow = ({ title, description, controlId, icon: Icon, stacks, children }: RowProps) => (
  <div data-stacks={stacks} className="mail-settings-row">
    {Icon && (
      <SettingsIcon>
        <Icon strokeWidth={1.75} />
      </SettingsIcon>
    )}
    <div className="relative min-w-0 flex-1">
      {/* Its description is a target too, which makes the row large enough for a finger. */}
      <label htmlFor={controlId} className="mail-settings-title after:absolute after:inset-0">
        {title}
      </label>
      {description && (
        <Description id={descriptionIdOf(controlId)} className="mt-0.5">
          {description}
        </Description>
      )}
    </div>
    {children}
  </div>
);
