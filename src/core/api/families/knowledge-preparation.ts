import type {
  KnowledgeCard,
  KnowledgeSource,
  KnowledgeSourceBeginning,
  PreparationChanges,
  PreparationJob,
  PreparationWorkspace,
  SourceSnapshot,
} from "common/knowledge";
import { expectOk, postForm } from "../files";
import { ApiError, authorizedFetch, clearRequestCache } from "../request";
import { FRESH, get, type Id, post, put, query, underKey } from "./calls";

const BASE = "/knowledge-preparation";
const sourcePath = (id: Id) => `${BASE}/sources/${id}`;
const candidatePath = (id: Id) => `${BASE}/candidates/${id}`;
const jobPath = (id: Id) => `${BASE}/jobs/${id}`;

function source(sourceId: Id, revision?: number): Promise<KnowledgeSource & SourceSnapshot>;
/** Of a long one just what it begins with, to be painted first. */
function source(sourceId: Id, part: "beginning"): Promise<KnowledgeSource | KnowledgeSourceBeginning>;
function source(sourceId: Id, wanted?: number | "beginning") {
  const keys = wanted === "beginning" ? { beginning: true } : { revision: wanted };
  return get(sourcePath(sourceId) + query(keys), FRESH);
}

const sources = {
  source,
  sourceVersions: (sourceId: Id) => get<SourceSnapshot[]>(`${sourcePath(sourceId)}/versions`, FRESH),
  create: (source: object, key?: string) =>
    post<{ source: KnowledgeSource }>(`${BASE}/sources`, source, underKey(key)),
  collect: (itemId: Id) => post(`${BASE}/collect`, { item_id: itemId }),
  async upload(file: File, key?: string): Promise<{ source: KnowledgeSource }> {
    const limit = { signal: AbortSignal.timeout(90_000) };
    const response = await postForm(`${BASE}/upload`, { file }, { ...limit, ...underKey(key) });
    await expectOk(response, "上传失败，请重试");
    clearRequestCache();
    return response.json();
  },
  async download(sourceId: Id) {
    const response = await authorizedFetch(`${sourcePath(sourceId)}/download`);
    if (!response.ok) throw new ApiError("原件下载失败，请重试");
    return response.blob();
  },
  correct: (sourceId: Id, content: string, expectedRevision: number) =>
    put<KnowledgeSource>(sourcePath(sourceId), { content, expected_revision: expectedRevision }),
  saveDraft: (
    sourceId: Id,
    draftTitle: string,
    draftContent: string,
    expectedRevision: number,
    expectedDraftRevision: number,
  ) =>
    put<KnowledgeSource>(sourcePath(sourceId), {
      draft_title: draftTitle,
      draft_content: draftContent,
      expected_revision: expectedRevision,
      expected_draft_revision: expectedDraftRevision,
    }),
  parse: (sourceId: Id) =>
    post<KnowledgeSource>(`${sourcePath(sourceId)}/parse`, undefined, { timeoutMs: 45_000 }),
  extract: (sourceId: Id, useDraft = false) =>
    post<PreparationJob>(`${sourcePath(sourceId)}/extract`, { use_draft: useDraft }),
};

const candidates = {
  editCandidate: (candidateId: Id, patch: object) => put<KnowledgeCard>(candidatePath(candidateId), patch),
  prepare: (candidateId: Id, targetBaseId: Id, expectedRevision: number, mode = "auto", pageId?: Id) =>
    post(`${candidatePath(candidateId)}/prepare`, {
      target_base_id: targetBaseId,
      expected_revision: expectedRevision,
      mode,
      page_id: pageId,
    }),
  editPlan: (candidateId: Id, plan: object) => put<KnowledgeCard>(`${candidatePath(candidateId)}/plan`, plan),
  approve: (candidateId: Id, expectedRevision: number, expectedPlanVersion: number) =>
    post<KnowledgeCard>(`${candidatePath(candidateId)}/approve`, {
      expected_revision: expectedRevision,
      expected_plan_version: expectedPlanVersion,
    }),
  dismiss: (candidateId: Id, expectedRevision: number) =>
    post<KnowledgeCard>(`${candidatePath(candidateId)}/dismiss`, { expected_revision: expectedRevision }),
};

const trash = {
  trashSource: (sourceId: Id, restore = false) =>
    post<KnowledgeSource>(`${sourcePath(sourceId)}/trash`, { restore }),
  trashSources: (sourceIds: Id[]) =>
    post<PreparationChanges>(`${BASE}/sources/trash`, { source_ids: sourceIds }),
  trashCandidate: (candidateId: Id, restore = false) =>
    post<KnowledgeCard>(`${candidatePath(candidateId)}/trash`, { restore }),
  trashCandidates: (candidateIds: Id[]) =>
    post<PreparationChanges>(`${BASE}/candidates/trash`, { candidate_ids: candidateIds }),
  trashJob: (jobId: Id, restore = false) => post<PreparationJob>(`${jobPath(jobId)}/trash`, { restore }),
  trashJobs: (jobIds: Id[]) => post<PreparationChanges>(`${BASE}/jobs/trash`, { job_ids: jobIds }),
  trashItems: (selection: object) => post<PreparationChanges>(`${BASE}/trash`, selection),
};

export const knowledgePreparationApi = {
  /** With the `state` of an earlier answer, only what has changed since. */
  workspace: (since?: string) => get<PreparationWorkspace>(`${BASE}/workspace${query({ since })}`, FRESH),
  ...sources,
  ...candidates,
  ...trash,
  retry: (jobId: Id) => post(`${jobPath(jobId)}/retry`),
  cancel: (jobId: Id) => post(`${jobPath(jobId)}/cancel`),
};
