/*
 * Draws the choice of a target language, the button that translates, and the way back to the
 * original. It holds no state: the translation comes from the caller, who shares it with the view
 * that shows the text.
 */
import { Languages } from "lucide-react";
import { Button, ChoiceField } from "@/core/ui";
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
  // With a text on screen the same button translates again. That text stays during the new run,
  // and so does the button for the original, which then also cancels the run.
  const idleLabel = text ? "重新翻译" : translateLabel;
  return (
    <div className="flex flex-wrap items-center gap-1 print:hidden">
      <ChoiceField
        label="翻译目标语言"
        value={target}
        options={targets}
        onChange={setTarget}
        className="text-muted! text-sm"
      />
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
