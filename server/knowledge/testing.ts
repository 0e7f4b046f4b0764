/*
 * Drives the knowledge routes in tests as one signed-in user. Requests go through `call`, with a
 * family's prefix put in by `under`. Cards are read back through `workspace`, which first lets the
 * backend's jobs finish, so a test can collect, extract, check and approve in turn without waiting
 * itself.
 */
import type { KnowledgeCard, PreparationWorkspace } from "common/knowledge";
import type { startBackend } from "../testing";
import { runnerOf } from "./organizing/runnerOf";

/** One user's way through both families. Each step waits for its job and gives the card as it is then. */
export function createKnowledgeUser(server: ReturnType<typeof startBackend>, call = server.enter("reader")) {
  // Only the first space is replaced: `GET /workspace` becomes `GET
  // /knowledge-preparation/workspace`, and `POST ` with nothing after it addresses the family's
  // root.
  const under = (family: string) => (route: string, body?: unknown) =>
    call(route.replace(" ", ` ${family}`), body);
  const preparation = under("/knowledge-preparation");
  const bases = under("/knowledge-bases");

  async function workspace(): Promise<PreparationWorkspace> {
    await runnerOf(server.backend).idle();
    return (await preparation("GET /workspace")).body;
  }
  const card = async (id: number) =>
    (await workspace()).candidates.find((each) => each.id === id) as KnowledgeCard;
  const collect = async (content: string, title = "来源"): Promise<number> =>
    (await preparation("POST /sources", { title, content })).body.source.id;

  return {
    call,
    preparation,
    bases,
    workspace,
    card,
    collect,
    addBase: async (name = "方法库"): Promise<number> => (await bases("POST ", { name })).body.id,
    async cardFrom(content: string) {
      await preparation(`POST /sources/${await collect(content)}/extract`);
      return (await workspace()).candidates[0] as KnowledgeCard;
    },
    async check({ id, revision }: KnowledgeCard, target_base_id: number, choice: object = {}) {
      await preparation(`POST /candidates/${id}/prepare`, {
        target_base_id,
        expected_revision: revision,
        ...choice,
      });
      return card(id);
    },
    // Pass the card that `check` returned, as its revision and plan version are sent as the
    // expected ones. The result is the response, not a card.
    approve: ({ id, revision, plan_version }: KnowledgeCard) =>
      preparation(`POST /candidates/${id}/approve`, {
        expected_revision: revision,
        expected_plan_version: plan_version,
      }),
  };
}
