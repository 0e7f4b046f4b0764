import { LLMock } from "@copilotkit/aimock";
import type { AIProviderProfile } from "common/ai-profiles";
import type { Backend } from "./backend";

export const PROVIDER_ADDRESS = "https://models.example.com/v1";

/** A provider double that the backend reaches under a public-looking address. */
export async function startProvider(backend: Backend) {
  const provider = new LLMock({ port: 0 });
  await provider.start();
  await backend.lever("outside-host", { host: new URL(PROVIDER_ADDRESS).hostname, port: provider.port });
  return provider;
}

/** Makes a double the model of the whole backend. A test that shares its backend resets that afterwards. */
export async function activateProvider(backend: Backend) {
  const provider = await startProvider(backend);
  const profile = { name: "替身", api_base: PROVIDER_ADDRESS, api_key: "sk-test", model: "double" };
  const { id } = await backend.call<AIProviderProfile>(backend.administrator, "/admin/ai-profiles", profile);
  await backend.call(backend.administrator, `/admin/ai-profiles/${id}/activate`, {});
  return provider;
}
