import { parseTextList } from "common/json";
import { NAV_GROUP_ORDER, type NavModule } from "@/core/navigation";

export interface ModuleGroup {
  label: string;
  modules: NavModule[];
}

/** The modules in the user's order; those that the stored order does not name follow in their own. */
export function orderModules(modules: readonly NavModule[], orderText: string): NavModule[] {
  const order = parseTextList(orderText);
  const position = ({ key }: NavModule) => (order.includes(key) ? order.indexOf(key) : order.length);
  return [...modules].sort((a, b) => position(a) - position(b));
}

export function groupModules(ordered: readonly NavModule[], hiddenText: string): ModuleGroup[] {
  const hidden = parseTextList(hiddenText);
  const groups: ModuleGroup[] = [];
  for (const module of ordered) {
    if (hidden.includes(module.key)) continue;
    const group = groups.find(({ label }) => label === module.group);
    if (group) group.modules.push(module);
    else groups.push({ label: module.group, modules: [module] });
  }
  const position = ({ label }: ModuleGroup) =>
    NAV_GROUP_ORDER.includes(label) ? NAV_GROUP_ORDER.indexOf(label) : NAV_GROUP_ORDER.length;
  return groups.sort((a, b) => position(a) - position(b));
}

/** Puts one key in another's place. Nothing when that changes nothing. */
export function moveKey(keys: readonly string[], moved: string, target: string): string[] | undefined {
  const to = keys.indexOf(target);
  if (moved === target || to < 0 || !keys.includes(moved)) return undefined;
  return keys.filter((key) => key !== moved).toSpliced(to, 0, moved);
}
