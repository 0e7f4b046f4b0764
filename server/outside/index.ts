import type { Room } from "../core/rooms";
import { desk } from "./desk-routes";

export {
  DESK_SECTIONS,
  type DeskBlock,
  type DeskForm,
  type DeskSection,
  deskAddress,
  standInFields,
} from "./desk";
export { createOutages } from "./outages";

/** The desk at which a person plays the outside services. Each room gives it the sections of its stand-ins. */
export const outsideRoom: Room = { besideApi: desk };
