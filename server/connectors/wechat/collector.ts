import type {
  FilingTarget,
  WeChatCollectedItem,
  WeChatCollectorPreferences,
  WeChatCollectorStatus,
} from "common/connectors";
import { cutText } from "common/text";
import { format } from "date-fns";
import { firstLine } from "../../agent-tools";
import type { Backend } from "../../core/backend";
import type { Stored } from "../../core/data";
import { Refusal } from "../../core/http";
import { defineKind } from "../../core/kinds";
import { onePerOwner } from "../../core/onePerOwner";
import { collectSource, KNOWLEDGE_META } from "../../knowledge";
import { createChanges } from "../../tasks";
import { LINKS } from "../filing";
import { codeIn, createBindings } from "./bindings";
import type { WeChatMessage } from "./channel";
import { createWeChatStandIn } from "./stand-in";

const PREFERENCES = defineKind<Stored & { values: WeChatCollectorPreferences }>("wechat_preferences");
const ITEM = defineKind<Stored & Omit<WeChatCollectedItem, "id"> & FilingTarget>("wechat_item");

/**
 * Holds until the user saves preferences of their own.
 */
const AT_FIRST: WeChatCollectorPreferences = {
  target_space: "personal",
  target_section: KNOWLEDGE_META.personal_sections[0] ?? "",
  auto_compile: false,
};

const MOST_RECENT = 20;
const TITLE_LENGTH = 80;
const NOT_DELIVERED = "企业微信暂时无法访问，没有取得这条内容，请稍后重新转发。";

/** Files what a bound WeChat forwards to the two assistants. */
export function createCollector(backend: Backend) {
  const { data, clock } = backend;
  const channel = createWeChatStandIn(backend);
  const bindings = createBindings(backend);
  const preferences = onePerOwner(data.collection(PREFERENCES), { values: AT_FIRST });
  const items = data.collection(ITEM);

  const preferencesOf = (user: number) => preferences.read(user).values;

  // The section is copied from the preferences of the moment, so a later change does not move
  // earlier items. It is spread after `fields`, as is the time, so a caller cannot set either.
  function addItem(user: number, fields: Pick<WeChatCollectedItem, "status"> & Partial<WeChatCollectedItem>) {
    const { target_space, target_section } = preferencesOf(user);
    const created_at = format(clock.now(), "yyyy-MM-dd HH:mm");
    const empty = { draft_title: "", source_title: "", source_preview: "", error: "" };
    return items.insert(user, { ...empty, ...fields, target_space, target_section, created_at });
  }

  function file(user: number, assistant: WeChatMessage["assistant"], text: string): string {
    // Links are left out of the title. A message that is nothing but a link would then have none,
    // so the link itself serves.
    const title = firstLine(text.replace(LINKS, ""), TITLE_LENGTH) || firstLine(text, TITLE_LENGTH);
    if (assistant === "todo") {
      // A text that fits wholly into the title is not repeated as the description.
      createChanges(backend).create(user, { title, description: text === title ? null : text, tags: "微信" });
      return `已创建待办「${title}」。`;
    }
    const source_preview = text === title ? "" : cutText(text, 120);
    // The item comes first because the source needs its id.
    const { id } = addItem(user, { status: "review", source_title: title, source_preview });
    collectSource(backend, user, {
      title,
      content: text,
      source_url: text.match(LINKS)?.[0],
      collection_item_id: id,
    });
    return `已收集「${title}」，请到知识整理中查看。`;
  }

  return {
    articleService: channel.articleService,
    status(user: number): WeChatCollectorStatus {
      const known = bindings.of(user);
      const binding = known
        ? { bound: true, wechat_id_hint: channel.hintOf(known.sender), bound_at: known.bound_at }
        : { bound: false, wechat_id_hint: "" };
      return { ...channel.describe(user), binding, preferences: preferencesOf(user) };
    },
    savePreferences: (user: number, values: WeChatCollectorPreferences) =>
      preferences.change(user, { values }),
    // Takes the end of the list and turns it round: of 25 items, the 25th down to the 6th.
    recent: (user: number): WeChatCollectedItem[] => items.list(user).slice(-MOST_RECENT).reverse(),
    /** Gives the assistant's reply, or throws it. */
    receive({ sender, assistant, text }: WeChatMessage): string {
      const user = bindings.ownerOf(sender);
      // `undefined` means not delivered, while an empty text is refused further down. The failed
      // item is written outside a transaction, as the throw that follows would otherwise undo it.
      if (text === undefined) {
        if (user !== undefined) addItem(user, { status: "failed", error: NOT_DELIVERED });
        throw new Refusal(502, NOT_DELIVERED);
      }
      const code = codeIn(text);
      // Stands before the check for an account, since a sender who is not bound yet must be able
      // to send the code.
      if (code) {
        bindings.bind(sender, code);
        return "绑定成功，现在可以转发内容了。";
      }
      if (user === undefined) throw new Refusal(409, "这个微信还没有绑定，请先发送绑定口令。");
      if (!text.trim()) throw new Refusal(400, "消息不能为空。");
      // The item and its source are written together or not at all.
      return data.transaction(() => file(user, assistant, text.trim()));
    },
  };
}
