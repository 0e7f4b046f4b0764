/** In the status answer of an outside service while a stand-in plays it. */
export interface StandIn {
  stand_in?: boolean;
  /** A path of the backend: the page on which the user plays the service. */
  desk_url?: string;
}

/** A name that a stand-in gives, or under which it is shown. */
export const standInName = (name: string) => `${name}（模拟）`;

/** A record that a stand-in invents. */
export const standInTitle = (title: string) => `【模拟】${title}`;
