import { Languages } from "lucide-react";
import { Button, Select } from "@/core/ui";
import type { TRANSLATION_TARGETS, Translation } from "./useTranslation";

interface TranslationControlsProps {
  translation: Translation;
  targets: typeof TRANSLATION_TARGETS;
  translateLabel: string;
  originalLabel: string;
}

export function TranslationControls({
  translation,
  targets,
  translateLabel,
  originalLabel,
}: TranslationControlsProps) {
  const { text, isTranslating, target, setTarget, translate, showOriginal } = translation;
  const idleLabel = text ? "重新翻译" : translateLabel;
  return (
    <div className="flex flex-wrap items-center gap-1">
      <Select
        look="quiet"
        aria-label="翻译目标语言"
        value={target}
        onChange={(event) => setTarget(event.target.value)}
        className="text-muted text-sm"
      >
        {targets.map(({ value, label }) => (
          <option key={value} value={value}>
            {label}
          </option>
        ))}
      </Select>
      <Button size="sm" icon={<Languages size={14} />} busy={isTranslating} onClick={translate}>
        {isTranslating ? "翻译中…" : idleLabel}
      </Button>
      {text && (
        <Button kind="quiet" size="sm" onClick={showOriginal}>
          {originalLabel}
        </Button>
      )}
    </div>
  );
}
