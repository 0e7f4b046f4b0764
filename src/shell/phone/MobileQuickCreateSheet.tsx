/*
 * Lays out the quick-create actions as a two-column grid of buttons inside a sheet. Pressing one
 * closes the sheet and goes to that action's page, with the kind of thing to create passed on in
 * the address.
 */
import { useNavigate } from "react-router";
import { QUICK_CREATE_ACTIONS } from "@/core/navigation";
import { classes, MobileSheet } from "@/core/ui";

export function MobileQuickCreateSheet({ onClose }: { onClose(): void }) {
  const navigate = useNavigate();
  return (
    <MobileSheet title="快速新建" bottomSheet desktopDialog onClose={onClose}>
      <div className="grid grid-cols-2 gap-2">
        {QUICK_CREATE_ACTIONS.map(({ kind, to, label, icon: Icon, tint }) => (
          <button
            key={kind}
            type="button"
            onClick={() => {
              onClose();
              // An entry with `to` "/a" and `kind` "b" leads to `/a?compose=b`, so `to` has to be
              // a path without a query of its own.
              navigate(`${to}?compose=${kind}`);
            }}
            className="flex h-16 items-center gap-3 rounded-lg border border-line px-3 font-semibold text-lg transition-colors hover:bg-hover active:bg-pressed"
          >
            <span className={classes("flex size-9 items-center justify-center rounded-lg", tint)}>
              <Icon size={20} />
            </span>
            {label}
          </button>
        ))}
      </div>
    </MobileSheet>
  );
}
