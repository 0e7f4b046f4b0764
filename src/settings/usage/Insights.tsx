import type { UsageInsight } from "common/usage";
import { Badge, type Tone } from "@/core/ui";
import { Card } from "./Card";
import type { Wording } from "./wordings";

const TONES: Record<UsageInsight["kind"], Tone> = {
  improve: "warning",
  strength: "success",
  observe: "plain",
};

export const Insights = ({ insights, wording }: { insights: UsageInsight[]; wording: Wording }) => (
  <Card title={wording.insights} tag={<Badge>{wording.basis}</Badge>}>
    {insights.length === 0 && <p className="text-muted text-sm">{wording.noInsights}</p>}
    {insights.map(({ id, kind, title, evidence, suggestion }) => (
      <article key={id} className="border-line border-t pt-3 text-sm">
        <div className="mb-1 flex items-center gap-2">
          <Badge tone={TONES[kind]}>{wording.kinds[kind]}</Badge>
          <h4 className="font-medium text-base">{title}</h4>
        </div>
        <p className="text-muted">{evidence}</p>
        <p>{suggestion}</p>
      </article>
    ))}
  </Card>
);
