import { Hono } from "hono";
import type { Backend } from "../../core/backend";
import { checkInput, expectRevision, idParam, readBody, type SignedIn } from "../../core/http";
import { idempotencyKey, writeOnce } from "../../core/idempotency";
import { projectChange, projectFields, resourceName, resourceSearch } from "../bodies";
import { createResources } from "../resources";
import { createProjects } from "./projects";

export function agentProjects(backend: Backend) {
  const { list, find, show, create, change, link, unlink } = createProjects(backend);
  const resources = createResources(backend);

  return new Hono<SignedIn>()
    .get("/agent-workspace/projects", (context) => context.json(list(context.var.userId)))
    .post("/agent-workspace/projects", async (context) => {
      const user = context.var.userId;
      const fields = await readBody(context, projectFields);
      const project = writeOnce(backend, user, idempotencyKey(context), {
        scope: "agent_project",
        write: () => create(user, fields).id,
        find: (id) => find(user, id),
        change: ({ id }) => change(user, id, fields),
      });
      return context.json(show(user, project));
    })
    .get("/agent-workspace/projects/:id", (context) => {
      const user = context.var.userId;
      return context.json(show(user, find(user, idParam(context))));
    })
    .put("/agent-workspace/projects/:id", async (context) => {
      const user = context.var.userId;
      const { expected_revision, ...patch } = await readBody(context, projectChange);
      const project = find(user, idParam(context));
      expectRevision(project, expected_revision, show(user, project));
      return context.json(show(user, change(user, project.id, patch)));
    })
    .post("/agent-workspace/projects/:id/resources", async (context) => {
      const user = context.var.userId;
      return context.json(show(user, link(user, idParam(context), await readBody(context, resourceName))));
    })
    .delete("/agent-workspace/projects/:project/resources/:type/:id", (context) => {
      const user = context.var.userId;
      const name = checkInput(resourceName, context.req.param());
      return context.json(show(user, unlink(user, idParam(context, "project"), name)));
    })
    .get("/agent-workspace/project-resources", (context) => {
      const { type, q, offset } = checkInput(resourceSearch, context.req.query());
      return context.json(resources.page(context.var.userId, type, q, offset));
    });
}
