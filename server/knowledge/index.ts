import type { Room } from "../core/rooms";
import { KNOWLEDGE_AGENT_ROWS } from "./agent-rows";
import { knowledgeBases } from "./base-routes";
import { knowledgeLevers } from "./levers";
import { runnerOf } from "./organizing/runnerOf";
import { knowledgePages } from "./page-routes";
import { knowledgePreparation } from "./preparation-routes";
import { knowledgeSources } from "./source-routes";

export { KNOWLEDGE_META } from "./meta";
export { collectedSource, collectSource } from "./sources";

export const knowledgeRoom: Room = {
  signedIn: [knowledgeSources, knowledgePreparation, knowledgePages, knowledgeBases],
  levers: knowledgeLevers,
  rows: KNOWLEDGE_AGENT_ROWS,
  start(backend) {
    const runner = runnerOf(backend);
    runner.resume();
    return runner.stop;
  },
  reset: (backend) => runnerOf(backend).stop(),
  removeOwner: (backend, owner) => runnerOf(backend).forget(owner),
};
