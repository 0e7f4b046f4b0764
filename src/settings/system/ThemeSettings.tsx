import { Check } from "lucide-react";
import { useTheme } from "@/core/theme";
import { classes, MomentField } from "@/core/ui";
import { SettingsGroupCard } from "../SettingsGroupCard";
import { SettingsRow } from "../SettingsRow";
import { TitledCard } from "../TitledCard";
import { THEME_MODE_CHOICES } from "./theme-modes";

export function ThemeSettings() {
  const { themeMode, darkStart, darkEnd, setThemeMode, setThemeSchedule } = useTheme();
  return (
    <>
      <TitledCard title="主题模式" desc="选择最适合当前环境的显示方式">
        <div className="grid gap-2 px-4 pb-4 sm:grid-cols-2">
          {THEME_MODE_CHOICES.map(({ mode, title, description, icon: Icon }) => {
            const isChosen = mode === themeMode;
            return (
              <button
                key={mode}
                type="button"
                aria-pressed={isChosen}
                onClick={() => setThemeMode(mode)}
                className={classes(
                  "flex items-center gap-3 rounded-md border px-3 py-2.5 text-left transition-colors",
                  isChosen ? "border-accent bg-accent-soft" : "border-line hover:bg-hover active:bg-pressed",
                )}
              >
                <Icon size={18} strokeWidth={1.75} className={isChosen ? "text-accent" : "text-muted"} />
                <span className="min-w-0 flex-1">
                  <span className="block font-medium">{title}</span>
                  <span className="block text-muted text-sm">{description}</span>
                </span>
                {isChosen && <Check size={16} className="text-accent" />}
              </button>
            );
          })}
        </div>
      </TitledCard>
      {themeMode === "auto" && (
        <SettingsGroupCard>
          <SettingsRow title="深色时段" desc="跨越午夜也会自动识别，例如 19:00 至次日 07:00">
            <div className="grid grid-cols-[7.5rem_auto_7.5rem] items-center gap-2 text-muted">
              <MomentField
                type="time"
                required
                label="深色模式开始时间"
                value={darkStart}
                onChange={(start) => setThemeSchedule(start, darkEnd)}
              />
              至
              <MomentField
                type="time"
                required
                label="深色模式结束时间"
                value={darkEnd}
                onChange={(end) => setThemeSchedule(darkStart, end)}
              />
            </div>
          </SettingsRow>
        </SettingsGroupCard>
      )}
    </>
  );
}
