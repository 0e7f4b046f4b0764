import { atom, useAtom } from "jotai";

const isOpenAtom = atom(false);

export function useAssistantPanel() {
  const [open, setOpen] = useAtom(isOpenAtom);
  return { open, setOpen, toggleOpen: () => setOpen(!open) };
}
