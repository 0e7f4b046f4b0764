import type { Room } from "../core/rooms";
import { connectorGrants } from "./connectors/routes";
import { followups } from "./followup-routes";
import { agentLevers } from "./levers";
import { agentProjects } from "./projects/routes";
import { agentAdministration, agentWorkspace } from "./routes";
import { dropLive } from "./runs/live";
import { createRuns } from "./runs/runs";
import { taskRuns } from "./task-run-routes";
import { CONTENT_TOOLS } from "./tools/content";
import { FOLLOWUP_TOOLS } from "./tools/followups";
import { WEB_ROWS } from "./tools/web";
import { WORKSPACE_TOOLS } from "./tools/workspace";

export const agentRoom: Room = {
  signedIn: [agentWorkspace, agentProjects, connectorGrants, taskRuns, followups],
  administrators: [agentAdministration],
  levers: agentLevers,
  rows: [...CONTENT_TOOLS, ...FOLLOWUP_TOOLS, ...WORKSPACE_TOOLS, ...WEB_ROWS],
  start(backend) {
    const { failUnfinished } = createRuns(backend);
    failUnfinished();
    return failUnfinished;
  },
  reset: (backend) => dropLive(backend),
  removeOwner: dropLive,
};
