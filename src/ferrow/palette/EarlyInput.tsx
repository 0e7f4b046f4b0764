import { Search } from "lucide-react";
import { isComposing } from "@/core/ui/composition";
import { changePalette, usePaletteInput } from "./palette-state";

/** Takes what is typed while the views' code is on its way. Their own input goes on from there. */
export function EarlyInput() {
  const { onValueChange, ...input } = usePaletteInput();
  return (
    <div className="mail-command-bar mb-40">
      <Search />
      <input
        // biome-ignore lint/a11y/noAutofocus: the palette is opened to type
        autoFocus
        {...input}
        onChange={({ target }) => onValueChange(target.value)}
        onKeyDown={(event) =>
          event.key === "Enter" && !isComposing(event) && changePalette({ isEnterWaiting: true })
        }
      />
    </div>
  );
}
