/*
 * Shows fixed help on filter syntax, natural phrases and keyboard shortcuts. The content sits in
 * constants, apart from the short texts in the view, and Explained turns each record of terms and
 * meanings into rows. Nothing is interactive here but scrolling and the way back.
 */
import type { ReactNode } from "react";
import { ScrollArea } from "../../core/kit/display";
import { TitleBar } from "./bars";

/**
 * The outer keys become the section titles and the inner ones the terms, in the order written
 * here. Both serve as React keys too, which object keys suit, being unique within their record.
 */
const FILTERS = {
  "Basic Filters": {
    "from:anna@example.com": "Emails from specific sender",
    "to:team@example.com": "Emails to specific recipient",
    'subject:"meeting notes"': "Emails with specific subject",
  },
  "Status Filters": {
    "is:unread": "Unread emails",
    "is:starred": "Starred emails",
    "has:attachment": "Emails with attachments",
  },
  "Date Filters": {
    "after:2024/01/01": "Emails after date",
    "before:2024/12/31": "Emails before date",
    "older_than:1d": "Emails older than 1 day",
  },
};

/**
 * Each phrase is its own React key, so no two may be the same. The quotes are added when drawn.
 */
const PHRASES = [
  "emails from anna about the project",
  "unread messages with attachments from last week",
  "starred emails from my boss",
];

/**
 * Display text only: no key is bound from this record, so a shortcut that changes must be changed
 * here as well.
 */
const KEYS = {
  "⌘K": "Open command palette",
  "⌘F": "Open filters (when palette is open)",
  "⌘S": "Open search (when palette is open)",
  "⌘L": "Open labels (when palette is open)",
  ESC: "Go back / Close",
};

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="space-y-1.5">
    <h4 className="font-medium text-ink">{title}</h4>
    {children}
  </section>
);

const Term = ({ children }: { children: string }) => (
  <code className="rounded-sm bg-hover px-1.5 py-0.5 text-ink text-xs">{children}</code>
);

/**
 * Gives an array without a wrapper, so that each row is a direct child of its section and gets the
 * section's spacing.
 */
const Explained = ({ terms }: { terms: Record<string, string> }) =>
  Object.entries(terms).map(([term, meaning]) => (
    <p key={term} className="flex flex-wrap items-center justify-between gap-x-3">
      <Term>{term}</Term>
      <span>{meaning}</span>
    </p>
  ));

/**
 * This view has no input to hold the focus, so the scroll area is made focusable and takes it on
 * mounting, which lets the keyboard scroll the text. React calls the ref with null when it lets go
 * of the element, hence the optional chaining.
 */
export const HelpView = () => (
  <>
    <TitleBar>Filter Syntax Help</TitleBar>
    <ScrollArea
      tabIndex={0}
      ref={(area) => area?.focus()}
      className="-outline-offset-2 h-100 space-y-5 p-4 text-muted text-sm"
    >
      {Object.entries(FILTERS).map(([title, terms]) => (
        <Section key={title} title={title}>
          <Explained terms={terms} />
        </Section>
      ))}
      <Section title="Combining Filters">
        <p>You can combine multiple filters with spaces. All filters are applied with AND logic.</p>
        <Term>from:anna@example.com is:unread has:attachment</Term>
      </Section>
      <Section title="Natural Language">
        <p>You can also use natural language queries which will be converted to filters:</p>
        {PHRASES.map((phrase) => (
          <p key={phrase} className="italic">
            "{phrase}"
          </p>
        ))}
      </Section>
      <Section title="Keyboard Shortcuts">
        <Explained terms={KEYS} />
      </Section>
    </ScrollArea>
  </>
);
