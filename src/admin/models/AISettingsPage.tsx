/*
 * Lets an administrator save connections to model platforms and choose the one in use.
 * `useProfiles` holds the list, the form and the running action, and its one result goes to the
 * cards and the editor, so a click on a card opens that profile in the editor beside it. What is
 * in use depends on the list's source: settings from the server's environment override a saved
 * choice, and the cards then offer no switching.
 */
import type { AIProfileList, AIProviderProfile } from "common/ai-profiles";
import { Plus, Trash2 } from "lucide-react";
import { Badge, Button, classes, IconButton, LoadingState, Notice } from "@/core/ui";
import { AdminMessages, AdminPage, AdminSection } from "../frames";
import { ProfileEditor } from "./ProfileEditor";
import { type Profiles, useProfiles } from "./useProfiles";

export default function AISettingsPage() {
  const profiles = useProfiles();
  const { list, isBusy, isFirstLoad, error, notice } = profiles;
  const saved = list.profiles;
  // An empty `saved` has two meanings, which `hasList` tells apart: nothing was saved yet, or the
  // list could not be read. In the second case the number and the box of the service in use are
  // left out, so that no false "none" is shown.
  return (
    <AdminPage
      title="平台模型"
      note="连接多个开放平台，保存不同模型，随时切换当前使用的服务。"
      action={
        <Button icon={<Plus size={14} />} disabled={isBusy} onClick={() => profiles.openProfile()}>
          新增连接
        </Button>
      }
    >
      {list.source === "environment" && (
        <Notice>
          当前服务由服务器环境变量管理。你可以保存连接；切换前需要运维移除环境变量覆盖，页面不会将保存误报为已生效。
        </Notice>
      )}
      {profiles.hasList && <InUse list={list} />}
      <AdminMessages error={error} notice={notice} onRetry={profiles.retry} />
      {isFirstLoad ? (
        <LoadingState label="加载连接" />
      ) : (
        <div className="grid items-start gap-4 lg:grid-cols-[18rem_1fr]">
          <AdminSection
            label="已保存的连接"
            title={<>已保存的连接{profiles.hasList && <Badge>{saved.length}</Badge>}</>}
          >
            {saved.length === 0 && (
              <p className="text-muted text-sm">
                {profiles.hasList ? "选择右侧开放平台，填入 Key 即可开始配置。" : "连接列表暂时无法读取。"}
              </p>
            )}
            <ul className="-mx-2 flex flex-col gap-1 empty:hidden">
              {saved.map((profile) => (
                <ProfileCard key={profile.id} profile={profile} profiles={profiles} />
              ))}
            </ul>
          </AdminSection>
          <ProfileEditor profiles={profiles} />
        </div>
      )}
      <p className="text-faint text-xs">
        选择平台会自动填入 API 地址，填写 Key 后读取可用模型。Key
        由平台签发，需在对应开放平台获取。切换生效后，所有登录用户将统一使用此配置；密钥加密保存，个人记忆、对话和业务上下文按登录账号单独组装。
      </p>
    </AdminPage>
  );
}

function InUse({ list: { profiles, active_profile_id, source } }: { list: AIProfileList }) {
  // Undefined if no saved profile has the active id. The box then says that no connection is
  // enabled and that a demo script answers.
  const active = profiles.find(({ id }) => id === active_profile_id);
  // A disabled profile that is still the active one is named with a mark, not hidden.
  const ofProfile = active && `${active.name} · ${active.model}${active.enabled ? "" : "（已停用）"}`;
  // The environment comes first, even if a profile is marked active, since it is what really
  // answers.
  const service = source === "environment" ? "服务器环境配置" : ofProfile;
  return (
    <section aria-label="当前使用" className="rounded-lg bg-panel px-4 py-3">
      <h2 className="text-faint text-xs">当前使用</h2>
      <p className="wrap-anywhere font-medium text-lg">{service ?? "尚未启用连接"}</p>
      {!service && (
        <p className="text-muted text-sm">目前由演示脚本（非 AI）回答，启用连接后改用真实模型。</p>
      )}
    </section>
  );
}

/**
 * One saved connection: the upper button opens it in the editor, the lower ones switch to it or
 * delete it. They are siblings because HTML allows no button inside a button.
 */
function ProfileCard({ profile, profiles }: { profile: AIProviderProfile; profiles: Profiles }) {
  const { list, form, isBusy, running } = profiles;
  const isOpen = form.id === profile.id;
  const isActive = list.active_profile_id === profile.id;
  // Switching is blocked while the environment decides, and the active profile loses its badge
  // because it is not what answers. Deleting other profiles remains possible.
  const isOverridden = list.source === "environment";
  // A profile can be chosen only if it is enabled, has a key, and that key need not be entered
  // again.
  const isUsable = profile.enabled && profile.has_api_key && !profile.credential_recovery_required;
  // `running` names the action together with the profile, so only this card shows the progress,
  // while `isBusy` locks the buttons of all cards. The text must match the one that `useProfiles`
  // sets.
  const isActivating = running === `activate:${profile.id}`;
  // The active profile can be neither chosen again nor deleted; another must take its place first,
  // as the title of the delete button says.
  return (
    <li className={classes("rounded-md p-2 transition-colors", isOpen ? "bg-accent-soft" : "hover:bg-hover")}>
      <button
        type="button"
        aria-current={isOpen}
        disabled={isBusy}
        className="block w-full text-left"
        onClick={() => profiles.openProfile(profile)}
      >
        <span className="flex items-center gap-2">
          <span className="truncate font-medium">{profile.name}</span>
          {isActive && !isOverridden && <Badge tone="success">当前使用</Badge>}
        </span>
        <span className="block truncate text-muted text-sm">{profile.model}</span>
      </button>
      <div className="mt-2 flex items-center justify-between">
        <Button
          size="sm"
          busy={isActivating}
          disabled={isBusy || isOverridden || isActive || !isUsable}
          onClick={() => profiles.activateProfile(profile)}
        >
          {isActivating ? "切换中…" : "设为当前使用"}
        </Button>
        <IconButton
          size="sm"
          label={`删除${profile.name}`}
          title={isActive ? "先切换到其他连接再删除" : "删除连接"}
          disabled={isBusy || isActive}
          onClick={() => profiles.deleteProfile(profile)}
        >
          <Trash2 size={14} />
        </IconButton>
      </div>
    </li>
  );
}
