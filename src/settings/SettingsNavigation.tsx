import { ChevronRight } from "lucide-react";
import { Link } from "react-router";
import { classes } from "@/core/ui";
import { SETTINGS_NAV_SECTIONS } from "./nav-sections";
import { SettingsGroupCard } from "./SettingsGroupCard";

/** The column beside the tab, in a wide window. */
export const SettingsNavigation = ({ current }: { current: string }) => (
  <nav
    aria-label="设置分类"
    className="w-44 shrink-0 divide-y divide-line overflow-y-auto border-line border-r bg-panel px-2 max-md:hidden"
  >
    {SETTINGS_NAV_SECTIONS.map(({ label, items }) => (
      <div key={label} className="space-y-0.5 py-2">
        <p className="px-2 py-1 text-faint text-xs">{label}</p>
        {items.map(({ key, label, icon: Icon }) => (
          <Link
            key={key}
            to={`?tab=${key}`}
            aria-current={key === current ? "page" : undefined}
            className={classes(
              "flex h-8 items-center gap-2 rounded-md px-2 transition-colors",
              key === current ? "bg-accent-soft font-medium text-accent" : "hover:bg-hover active:bg-pressed",
            )}
          >
            <Icon size={16} strokeWidth={1.75} />
            {label}
          </Link>
        ))}
      </div>
    ))}
  </nav>
);

/** What a phone shows until a tab is chosen. Its heading is the app bar's. */
export const SettingsIndex = () => (
  <nav aria-label="设置分类" className="space-y-4 p-4">
    {SETTINGS_NAV_SECTIONS.map(({ label, items }) => (
      <div key={label}>
        <p className="px-1 pb-1.5 text-faint text-sm">{label}</p>
        <SettingsGroupCard>
          {items.map(({ key, label, icon: Icon }) => (
            <Link
              key={key}
              to={`?tab=${key}`}
              className="flex h-14 items-center gap-3 border-line px-3 text-lg -outline-offset-2 not-first:border-t active:bg-pressed"
            >
              <span className="flex size-8 items-center justify-center rounded-md bg-accent-soft text-accent">
                <Icon size={16} strokeWidth={1.75} />
              </span>
              <span className="flex-1">{label}</span>
              <ChevronRight size={16} className="text-faint" />
            </Link>
          ))}
        </SettingsGroupCard>
      </div>
    ))}
  </nav>
);
