/*
 * Fills the popover of the list's filter button: a compose button, the folder switcher, the
 * category chips in the inbox, and the way into the command palette's filters. The selected
 * categories live in the address, while the search text derived from them lives in the search
 * state. A click on a chip therefore writes both, and the chips are drawn again from the address.
 */
import { Bell, type LucideIcon, Mail, ScanEye, SquarePen, Tag, User, Zap } from "lucide-react";
import { openCompose, setAddressKeys, useAddressKey } from "../../core/address";
import { Button, IconButton } from "../../core/kit/Button";
import { Separator } from "../../core/kit/display";
import { PopoverClose } from "../../core/kit/popover";
import { joinCategoryParam, parseCategoryParam, toggleCategory } from "../../core/search/category-queries";
import { NO_SEARCH, useSearchValue } from "../../core/search/search-state";
import { messages } from "../../locales";
import { openPalette } from "../../palette/palette-state";
import { useCommandPalette } from "../../palette/useCommandPalette";
import { searchOfSelection } from "./CategorySearch";
import { FolderSwitcher } from "./FolderSwitcher";
import { useCategoryDefinitions, useDefaultCategoryId } from "./useMailCategories";

/**
 * Keyed by the icon name a category carries. A name not listed here yields undefined in spite of
 * the type, and the chip then takes the icon from `LOOKS`.
 */
const ICONS: Record<string, LucideIcon> = { Lightning: Zap, Mail, User, Tag, Bell, ScanEye };

const LOOKS = {
  Important: [Zap, "#8B5CF6"],
  "All Mail": [Mail, "#006FFE"],
  Personal: [User, "#39ae4a"],
  Promotions: [Tag, "#F43F5E"],
  Updates: [Bell, "#F59E0D"],
  Unread: [ScanEye, "#FF4800"],
} as const;

function CategoryChips() {
  const categories = useCategoryDefinitions();
  const defaultId = useDefaultCategoryId();
  // With no category in the address the default one counts as selected, so the first click on a
  // chip toggles against that default and not against an empty list.
  const selected = parseCategoryParam(useAddressKey("category") ?? defaultId);
  const [, setSearch] = useSearchValue();

  // The search is set here as well because `CategorySearch` fills in only an empty search text:
  // going from one category to another, the old text would stay. Starting from `NO_SEARCH` drops
  // whatever else the search held, typed text included. If only "All Mail" is left, the value
  // becomes "".
  function toggle(id: string) {
    const ids = toggleCategory(selected, id);
    setAddressKeys({ category: joinCategoryParam(ids) });
    setSearch({ ...NO_SEARCH, value: searchOfSelection(ids, categories) });
  }

  return (
    <div className="flex gap-1">
      {categories.map(({ id, name, icon = "" }) => {
        const [OwnIcon, background] = LOOKS[id];
        const Icon = ICONS[icon] ?? OwnIcon;
        const isSelected = selected.includes(id);
        return (
          <IconButton
            key={id}
            label={name}
            aria-pressed={isSelected}
            style={isSelected ? { background, color: "white" } : undefined}
            onClick={() => toggle(id)}
          >
            <Icon />
          </IconButton>
        );
      })}
    </div>
  );
}

/** What the filter button of a mailbox's list opens. */
export function MailFilters({ folder }: { folder: string }) {
  // These filters belong to the command palette and are separate from the chips, so the button
  // that clears them appears only while at least one is active.
  const { activeFilters, clearAllFilters } = useCommandPalette();
  return (
    <>
      <p className="text-faint text-xs">邮件分类</p>
      <div className="flex flex-wrap items-center gap-1.5">
        <PopoverClose asChild>
          <IconButton label={messages["common.commandPalette.commands.newEmail"]()} onClick={openCompose}>
            <SquarePen />
          </IconButton>
        </PopoverClose>
        <Separator orientation="vertical" />
        <FolderSwitcher folder={folder} />
        {folder === "inbox" && (
          <>
            <Separator orientation="vertical" className="max-md:hidden" />
            <CategoryChips />
          </>
        )}
      </div>
      <PopoverClose asChild>
        <Button variant="outline" size="xs" onClick={openPalette}>
          高级搜索与筛选
        </Button>
      </PopoverClose>
      {activeFilters.length > 0 && (
        <Button variant="ghost" size="xs" onClick={clearAllFilters}>
          清除高级筛选
        </Button>
      )}
    </>
  );
}
