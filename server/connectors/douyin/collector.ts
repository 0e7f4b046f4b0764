import type { DouyinSyncRequest, DouyinSyncResult, FilingTarget } from "common/connectors";
import { cutText } from "common/text";
import type { Backend } from "../../core/backend";
import type { Stored } from "../../core/data";
import { Refusal } from "../../core/http";
import { defineKind } from "../../core/kinds";
import { collectSource } from "../../knowledge";
import { type Share, sharesIn, workOf } from "./shares";
import { createDouyinStandIn } from "./stand-in";

const ITEM = defineKind<Stored & FilingTarget & { work: string }>("douyin_item");

const MOST_SHARES = 30;

export function createCollector(backend: Backend) {
  const { data } = backend;
  const service = createDouyinStandIn(backend);
  const items = data.collection(ITEM);
  const isKnown = (user: number, work: string) => items.list(user).some((item) => item.work === work);

  async function collect(user: number, share: Share, target: FilingTarget): Promise<"created" | "skipped"> {
    const work = workOf(share.url);
    if (!work) throw new Refusal(400, `不是抖音的链接：${cutText(share.url, 60)}`);
    if (isKnown(user, work)) return "skipped";
    const material = await service.read(user, share);
    // Another request may have brought it meanwhile.
    if (isKnown(user, work)) return "skipped";
    data.transaction(() => {
      const { id } = items.insert(user, { work, ...target });
      collectSource(backend, user, { ...material, source_url: share.url, collection_item_id: id });
    });
    return "created";
  }

  return {
    status: service.status,
    async sync(user: number, request: DouyinSyncRequest): Promise<DouyinSyncResult> {
      const { content, target_space, target_section } = request;
      const shares = sharesIn(content);
      if (shares.length === 0) throw new Refusal(400, "没有找到抖音分享链接，请粘贴完整的分享文案");
      if (shares.length > MOST_SHARES) throw new Refusal(400, `每次最多收集 ${MOST_SHARES} 条，请分批粘贴`);
      const counts = { created: 0, skipped: 0, failed: 0 };
      const errors = new Set<string>();
      for (const share of shares) {
        try {
          counts[await collect(user, share, { target_space, target_section })]++;
        } catch (error) {
          if (!(error instanceof Refusal)) throw error;
          counts.failed++;
          errors.add(error.message);
        }
      }
      return { total: shares.length, ...counts, errors: [...errors] };
    },
  };
}
