/*
 * Offers moving, renaming and deleting for one section, as a row of small buttons or, on phones,
 * as a menu. Both forms are drawn from the same list of actions, so a change there reaches both.
 * The work itself is done by the store; the only state here is whether the menu is open.
 */
import { ArrowDown, ArrowLeft, ArrowRight, ArrowUp, Ellipsis, Pencil, Trash2 } from "lucide-react";
import { useRef, useState } from "react";
import { IconButton, Menu, MenuItem, useIsMobile } from "@/core/ui";
import { useTasks, useTasksStore } from "../state/TasksProvider";

interface SectionActionsProps {
  sectionId: number;
  /** It is a column of the board, not a group below others. */
  isColumn?: boolean;
}

/** What can be done with a section of the open list; on phones in a menu. */
export function SectionActions({ sectionId, isColumn }: SectionActionsProps) {
  const store = useTasksStore();
  // Undefined once the section is gone from the store, and then nothing is drawn.
  const section = useTasks((state) => state.sections.find(({ id }) => id === sectionId));
  // A viewer of the list that holds the section gets no actions at all. Without a section no list
  // matches, which the check below covers.
  const isReadOnly = useTasks((state) =>
    state.lists.some(({ id, access_role }) => id === section?.list_id && access_role === "viewer"),
  );
  const isPhone = useIsMobile();
  const [isOpen, setOpen] = useState(false);
  const opener = useRef<HTMLButtonElement>(null);
  // Comes after the hooks, and lets the actions below rely on a section being there.
  if (!section || isReadOnly) return null;

  // Labels serve as React keys and must differ. The menu also recognises deletion by its label to
  // mark it as dangerous, so the two texts have to change together.
  const actions = [
    {
      label: isColumn ? "左移分区" : "上移分区",
      icon: isColumn ? ArrowLeft : ArrowUp,
      // The last argument is the direction: -1 is up in a list or left on the board, 1 is down or
      // right.
      act: () => store.moveSection(section, -1),
    },
    {
      label: isColumn ? "右移分区" : "下移分区",
      icon: isColumn ? ArrowRight : ArrowDown,
      act: () => store.moveSection(section, 1),
    },
    { label: "重命名分区", icon: Pencil, act: () => store.renameSection(section) },
    ...(isColumn ? [] : [{ label: "删除分区", icon: Trash2, act: () => store.deleteSection(section) }]),
  ];
  // The buttons are hidden by opacity alone, so they can still be reached by keyboard, and focus
  // reveals them. Hover reveals them through an ancestor with the class "group", such as the one
  // in GroupHeading.
  if (!isPhone)
    return (
      <div className="flex opacity-0 transition-opacity focus-within:opacity-100 group-hover:opacity-100 pointer-coarse:opacity-100">
        {actions.map(({ label, icon: Icon, act }) => (
          <IconButton key={label} size="sm" label={label} onClick={act}>
            <Icon size={14} strokeWidth={1.75} />
          </IconButton>
        ))}
      </div>
    );
  return (
    <>
      <IconButton
        ref={opener}
        label={`管理分区 ${section.name}`}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <Ellipsis size={16} />
      </IconButton>
      {isOpen && (
        <Menu anchor={opener} align="end" label="管理分区" onClose={() => setOpen(false)}>
          {actions.map(({ label, icon: Icon, act }) => (
            <MenuItem
              key={label}
              icon={<Icon size={16} strokeWidth={1.75} />}
              danger={label === "删除分区"}
              onSelect={() => {
                // The menu is drawn from isOpen, so choosing an entry closes it in the same click
                // that starts the action.
                setOpen(false);
                act();
              }}
            >
              {label}
            </MenuItem>
          ))}
        </Menu>
      )}
    </>
  );
}
