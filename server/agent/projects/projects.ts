import type { AgentProject } from "common/agent";
import type { Backend } from "../../core/backend";
import { notFound } from "../../core/http";
import { PROJECT, type ResourceLink, type StoredProject, THREAD } from "../records";
import { createResources } from "../resources";

type ProjectFields = Pick<StoredProject, "name" | "description" | "instructions">;
type LinkName = Pick<ResourceLink, "type" | "id">;

export function createProjects(backend: Backend) {
  const projects = backend.data.collection(PROJECT);
  const threads = backend.data.collection(THREAD);
  const resources = createResources(backend);

  function find(user: number, id: number): StoredProject {
    const project = projects.get(user, id);
    if (!project) throw notFound("项目不存在或已被删除");
    return project;
  }

  const summary = (
    user: number,
    { id, revision, name, description, instructions, links }: StoredProject,
  ) => ({
    id: `${id}`,
    revision,
    name,
    description,
    instructions,
    threadCount: threads.list(user).filter(({ project }) => project === id).length,
    resourceCount: links.length,
  });

  const show = (user: number, project: StoredProject): AgentProject => ({
    ...summary(user, project),
    resources: project.links.map((link) => resources.show(user, link)),
  });

  const isSame = (first: LinkName, second: LinkName) => first.type === second.type && first.id === second.id;

  return {
    find,
    show,
    /** The newest first. */
    list: (user: number): AgentProject[] =>
      projects
        .list(user)
        .map((project) => summary(user, project))
        .reverse(),
    create: (user: number, fields: ProjectFields) => projects.insert(user, { ...fields, links: [] }),
    change: (user: number, id: number, fields: Partial<ProjectFields>) =>
      projects.update(user, find(user, id).id, fields),
    link(user: number, id: number, name: LinkName) {
      const project = find(user, id);
      const found = resources.find(user, name);
      const link = { type: name.type, id: `${found.id}`, label: found.label };
      if (project.links.some((known) => isSame(known, link))) return project;
      return projects.update(user, id, { links: [...project.links, link] });
    },
    unlink: (user: number, id: number, name: LinkName) =>
      projects.update(user, id, { links: find(user, id).links.filter((link) => !isSame(link, name)) }),
  };
}
