import { ArrowRight, ChevronDown } from "lucide-react";
import { BOUNDARY_TERMS, CONNECTOR_DATA_BOUNDARIES, type ConnectorService } from "./services";

export function ServiceCard({ service, onSelect }: { service: ConnectorService; onSelect(): void }) {
  const { key, label, description, icon: Icon } = service;
  return (
    <article className="overflow-hidden rounded-lg border border-line">
      <button
        type="button"
        onClick={onSelect}
        className="group flex w-full @md:flex-col gap-3 p-4 text-left -outline-offset-2 transition-colors hover:bg-panel active:bg-hover"
      >
        <span className="flex size-9 shrink-0 items-center justify-center rounded-md bg-accent-soft text-accent">
          <Icon size={18} strokeWidth={1.75} />
        </span>
        <span>
          <span className="flex items-center gap-1 font-medium">
            {label}
            <ArrowRight size={14} className="text-faint transition-transform group-hover:translate-x-0.5" />
          </span>
          <span className="mt-0.5 block @md:min-h-10 text-muted text-sm">{description}</span>
        </span>
      </button>
      <details className="group border-line border-t">
        <summary className="flex h-9 list-none items-center justify-between px-4 text-muted text-xs -outline-offset-2 transition-colors hover:bg-panel max-md:h-11">
          权限与数据边界
          <ChevronDown size={14} className="transition-transform group-open:rotate-180" />
        </summary>
        <dl className="space-y-2 px-4 pt-1 pb-4">
          {BOUNDARY_TERMS.map(([field, term]) => (
            <div key={field}>
              <dt className="text-faint text-xs">{term}</dt>
              <dd className="text-sm">{CONNECTOR_DATA_BOUNDARIES[key][field]}</dd>
            </div>
          ))}
        </dl>
      </details>
    </article>
  );
}
