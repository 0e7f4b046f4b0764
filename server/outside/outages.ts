import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { Refusal } from "../core/http";
import { defineKind } from "../core/kinds";

interface Outage extends Stored {
  service: string;
}
const OUTAGE = defineKind<Outage>("stand_in_outage");

/** The services that a user has let fail at the desk. */
export function createOutages({ data }: Backend) {
  const outages = data.collection(OUTAGE);
  const find = (user: number, service: string) => outages.list(user).find((each) => each.service === service);

  return {
    isDown: (user: number, service: string) => find(user, service) !== undefined,
    /** For the start of each call that reaches the service. */
    expectUp(user: number, service: string, label: string) {
      if (find(user, service)) throw new Refusal(502, `${label}暂时无法访问，请稍后重试`);
    },
    set(user: number, service: string, isDown: boolean) {
      const outage = find(user, service);
      if (outage && !isDown) outages.remove(user, outage.id);
      if (!outage && isDown) outages.insert(user, { service });
    },
  };
}
