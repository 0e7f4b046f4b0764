import type { Data } from "./data";
import type { Room } from "./rooms";

/** The passing of time, so that tests can move it. */
export interface Clock {
  now(): Date;
}

/** What every family of routes is built from. */
export interface Backend {
  data: Data;
  clock: Clock;
  /** Holds records.db and the uploaded files. */
  folder: string;
  rooms: readonly Room[];
}
