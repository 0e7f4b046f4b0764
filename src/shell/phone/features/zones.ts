/*
 * Holds the texts and drop ids of both zones, and the lookups that tell what an id from a drag
 * stands for. Zone ids and module keys share one id space in dnd-kit, so no module key may equal a
 * zone id.
 */
import type { UniqueIdentifier } from "@dnd-kit/core";
import { MOBILE_NAV_MODULES } from "@/core/navigation";
import type { NavZone } from "./moveNavKey";

interface ZoneTexts {
  id: string;
  title: string;
  empty: string;
  emptyWhileEditing: string;
}

export const NAV_ZONES: Record<NavZone, ZoneTexts> = {
  bottom: {
    id: "mobile-bottom-zone",
    title: "底部按钮",
    empty: "可在编辑中添加常用功能",
    emptyWhileEditing: "将常用功能拖到这里",
  },
  all: {
    id: "mobile-all-zone",
    title: "全部功能",
    empty: "所有功能已放到底部",
    emptyWhileEditing: "将底部功能拖到这里",
  },
};

export const isZoneId = (id: UniqueIdentifier) => id === NAV_ZONES.bottom.id || id === NAV_ZONES.all.id;

export const findNavModule = (key: UniqueIdentifier) =>
  MOBILE_NAV_MODULES.find((module) => module.key === key);
