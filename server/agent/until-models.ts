import type { Backend } from "../core/backend";
import { Refusal } from "../core/http";
import type { Model } from "../models";

/** Holds the places of the gateway, the skills, the signing key and the guarded fetch. Each says that it has nothing. */

interface Provider {
  ready: boolean;
  model: string;
  reason?: string;
  systemPrompt: string;
  step: Model;
}

export const createGateway = (_backend: Backend) => ({ provider: (): Provider | undefined => undefined });

export interface Skill {
  id: string;
  name: string;
  version: string;
  content_hash: string;
  instructions: string;
  required_capabilities: string[];
  required_content_scopes: string[];
}

export const createSkills = (_backend: Backend) => ({
  catalogue: (): Skill[] => [],
  find: (_id: string, _version: string): Skill | undefined => undefined,
});

export const createSecrets = (_backend: Backend) => ({ sign: (_text: string) => "" });

export async function fetchPublic(_address: URL, _init: { signal: AbortSignal }): Promise<Response> {
  throw new Refusal(503, "暂时还不能读取网页");
}
