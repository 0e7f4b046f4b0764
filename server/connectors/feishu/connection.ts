/*
 * Joins what the Feishu service knows about a user with the modules that the user has ticked, and
 * hands the service out when both allow it. `status` reshapes the service's session for the
 * client; `open` reads that status and then the selection before it returns the service. Ticking
 * and authorising are separate steps: `startAuthorisation` sends the selection as it stands at
 * that moment, so a module ticked later is not covered until the user authorises again.
 */
import type { FeishuCliStatus } from "common/connectors";
import type { Backend } from "../../core/backend";
import type { Stored } from "../../core/data";
import { Refusal } from "../../core/http";
import { defineKind } from "../../core/kinds";
import { onePerOwner } from "../../core/onePerOwner";
import { labelsOf, type ModuleId } from "./modules";
import { createFeishuStandIn } from "./stand-in";

const SELECTION = defineKind<Stored & { enabled: ModuleId[] }>("feishu_modules");

/** So that the first authorisation covers the two automations. Both are off until the user switches them on. */
const AT_FIRST: ModuleId[] = ["calendar", "tasks"];

/** A user's Feishu, and the modules that they have opened to us. */
export function createConnection(backend: Backend) {
  const service = createFeishuStandIn(backend);
  const selections = onePerOwner(backend.data.collection(SELECTION), { enabled: AT_FIRST });
  const modulesOf = (user: number) => selections.read(user).enabled;

  function status(user: number): FeishuCliStatus {
    const { appId, isSetupPending, problem, name, ...standIn } = service.session(user);
    return {
      configured: appId !== undefined,
      authorized: name !== undefined,
      name,
      app_id: appId,
      setup_pending: isSetupPending,
      setup_error: problem ?? null,
      ...standIn,
    };
  }

  return {
    status,
    startSetup: service.startSetup,
    startAuthorisation: (user: number) => service.startAuthorisation(user, modulesOf(user)),
    completeAuthorisation: service.completeAuthorisation,
    modulesOf,
    saveModules(user: number, wanted: ModuleId[]): ModuleId[] {
      // A repeated id is kept once, at its first place: tasks, calendar, tasks is stored as tasks,
      // calendar.
      const enabled = [...new Set(wanted)];
      selections.change(user, { enabled });
      return enabled;
    },
    /** The only way to a user's content there. */
    open(user: number, module: ModuleId) {
      const { authorized, setup_error } = status(user);
      // The session's own reason, such as an expired authorisation, goes before the general
      // request to connect.
      if (!authorized) throw new Refusal(409, setup_error ?? "请先连接并授权飞书");
      if (!modulesOf(user).includes(module)) {
        throw new Refusal(403, `请先在飞书的「同步内容」中勾选「${labelsOf([module])}」`);
      }
      return service;
    },
  };
}
