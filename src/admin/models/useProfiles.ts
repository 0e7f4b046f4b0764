/*
 * Keeps the saved connections and the form being edited, and offers saving, testing, activating
 * and deleting. These four go through run, which clears old messages, then shows the text that the
 * work returns or the error it throws. After a change, the list is updated locally and then read
 * again from the server. The form is compared with the one last opened, to ask before edits are
 * dropped.
 */
import { type AIProfileList, type AIProviderProfile, KEY_MISSING } from "common/ai-profiles";
import { replacing, without } from "common/collections";
import { useEffect, useEffectEvent, useState } from "react";
import { api } from "@/core/api";
import { useAction, useLoad } from "@/core/async";
import { isSame } from "@/core/keep-known";
import { useFormGuard } from "@/core/saving";
import {
  blankProfileForm,
  FAILURE,
  formOf,
  hasUsableKey,
  type ProfileForm,
  profilePayload,
} from "./profile-form";

const NO_PROFILES: AIProfileList = { profiles: [], active_profile_id: null, source: "none" };

/**
 * Falls back to the first profile when none is active or the active id is not in the list. An
 * empty list gives undefined, which openProfile turns into a blank form.
 */
const firstChoice = ({ profiles, active_profile_id }: AIProfileList) =>
  profiles.find(({ id }) => id === active_profile_id) ?? profiles[0];

/** The saved connections, the one in the form, and what can be done with them: one thing at a time. */
export function useProfiles() {
  const load = useLoad("profiles", api.admin.getAIProfiles, { failure: FAILURE });
  const action = useAction(FAILURE, { inline: true });
  const list = load.data ?? NO_PROFILES;
  const [form, setForm] = useState(blankProfileForm);
  // The form as it was opened, against which unsaved edits are measured. Only openProfile moves
  // it; begin alone, as when a provider is chosen, leaves the form counted as changed.
  const [opened, setOpened] = useState(form);
  const guard = useFormGuard(!isSame(form, opened), "连接尚未保存，确定放弃修改吗？");
  /** Rises with every form that begins anew, so that nothing read for the last one stays. */
  const [generation, setGeneration] = useState(0);
  const [notice, setNotice] = useState("");

  /** That the list was never read stays in view; that a later reading failed does not. */
  function clearMessages() {
    setNotice("");
    action.clearError();
    // Setting the data it already has drops the error of a later reading. Without data the error
    // stays, as nothing else would explain the missing list.
    if (load.error && load.data) load.set(load.data);
  }

  function begin(next: ProfileForm) {
    setForm(next);
    setGeneration((count) => count + 1);
    clearMessages();
  }
  function openProfile(profile?: AIProviderProfile) {
    const next = profile ? formOf(profile) : blankProfileForm();
    setOpened(next);
    begin(next);
  }

  const hasList = load.data !== undefined;
  const openFirst = useEffectEvent(() => list.profiles.length > 0 && openProfile(firstChoice(list)));
  // Depends on hasList alone, so the first choice is opened once, when the list arrives. Later
  // reloads leave the form being edited untouched.
  useEffect(() => void (hasList && openFirst()), [hasList]);

  /** The work gives the notice of its success. */
  const run = (name: string, work: () => Promise<string>) =>
    action.run(async () => {
      clearMessages();
      setNotice(await work());
    }, name);

  async function refreshAfter(changed: AIProfileList, text: string) {
    // The known result goes in before the reload, so the list shows the change even if that
    // reading fails; the notice then gets a remark added.
    load.set(changed);
    await load.reload();
    return text;
  }

  function expectKey() {
    if (!hasUsableKey(form)) throw new Error(KEY_MISSING);
  }

  // Once a form has begun, the generation is above 0, and retrying a failed first load no longer
  // locks the editor.
  const isFirstLoad = !hasList && load.isLoading && generation === 0;
  return {
    list,
    hasList,
    form,
    generation,
    isFirstLoad,
    isBusy: action.isBusy || isFirstLoad,
    running: action.busyWith,
    error: action.error || load.error,
    notice: notice && hasList && load.error ? `${notice} 最新连接状态读取失败，请重试。` : notice,
    setForm,
    begin,
    // The guard stands only here, for the user's own switching. Saving and deleting call the inner
    // openProfile, which does not ask.
    openProfile: (profile?: AIProviderProfile) => guard.mayClose() && openProfile(profile),
    retry() {
      clearMessages();
      load.reload();
    },

    saveProfile: () =>
      run("save", async () => {
        if (!form.model.trim() || !form.name.trim()) throw new Error("请填写连接名称并选择或输入模型。");
        expectKey();
        const payload = profilePayload(form);
        const saved = await (form.id
          ? api.admin.updateAIProfile(form.id, payload)
          : api.admin.createAIProfile(payload));
        // Gives the form the saved id and makes it the new baseline, so that saving again updates
        // instead of creating a second profile. The form variable below is still the one from
        // before the save, so its empty id still tells a creation from an update.
        openProfile(saved);
        const profiles = form.id ? replacing(list.profiles, saved) : [...list.profiles, saved];
        // When the list's source is "environment", a matching active id does not count as in use,
        // and the notice suggests activating the connection instead.
        const isInUse = list.source !== "environment" && saved.id === list.active_profile_id;
        const applied = saved.enabled
          ? "当前连接已保存并应用，后续 AI 请求使用此配置。"
          : "当前连接已保存并停用。";
        return refreshAfter(
          { ...list, profiles },
          isInUse ? applied : "连接已保存。点击“设为当前使用”即可切换平台服务。",
        );
      }),

    testProfile: () =>
      run("test", async () => {
        if (!form.model.trim()) throw new Error("请先选择或输入模型。");
        expectKey();
        // Tests the form as it stands, without saving it first.
        const { success, message } = await api.admin.testAIConfig(profilePayload(form));
        if (!success) throw new Error(message || "连接失败");
        return `连接成功：${form.model} 可用。`;
      }),

    activateProfile: ({ id, name, model }: AIProviderProfile) =>
      run(`activate:${id}`, async () => {
        await api.admin.activateAIProfile(id);
        return refreshAfter(
          { ...list, active_profile_id: id },
          `已切换为「${name}」的 ${model}，后续 AI 请求使用此连接。`,
        );
      }),

    deleteProfile({ id, name }: AIProviderProfile) {
      if (!confirm(`删除连接「${name}」？保存的密钥也会删除。`)) return;
      run("delete", async () => {
        await api.admin.deleteAIProfile(id);
        const left = { ...list, profiles: without(list.profiles, id) };
        // Only the deleted connection's own form is replaced, by a choice from the remaining ones.
        // With profiles "a" and "b" and "a" active, deleting "a" while it is open opens "b".
        if (form.id === id) openProfile(firstChoice(left));
        return refreshAfter(left, "连接已删除。");
      });
    },
  };
}

export type Profiles = ReturnType<typeof useProfiles>;
