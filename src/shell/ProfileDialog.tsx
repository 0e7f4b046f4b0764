/*
 * Lets the signed-in user change name, contact address and picture, or sign out. The dialog keeps
 * the profile as it was on opening beside what the form holds now. Their difference decides
 * whether there is something to save, whether the form is guarded on closing, and which fields are
 * sent. A save closes the dialog after it succeeds; signing out asks its own question instead of
 * the form's.
 */
import { isEmail } from "common/text";
import { Check, ImageUp, LogOut } from "lucide-react";
import { type ChangeEvent, type FormEvent, useRef, useState } from "react";
import { useNavigate } from "react-router";
import { useAction } from "@/core/async";
import { readAsDataUrl } from "@/core/format";
import { changedFields, isSame } from "@/core/keep-known";
import { hasUnsavedWork, useFormGuard } from "@/core/saving";
import { useAuth } from "@/core/session";
import { typedTextsOf } from "@/core/storage";
import {
  Button,
  Field,
  MobileSheet,
  SheetForm,
  TextInput,
  UserAvatar,
  useIsMobile,
  useToast,
} from "@/core/ui";

/**
 * Serves twice, as the chooser's filter and as the check on the chosen file, because many file
 * dialogs let the user switch the filter off.
 */
const PICTURE_TYPES = ["image/png", "image/jpeg", "image/webp"];
/**
 * Counts the file's own bytes, and 524288 still passes. The data URL made from it is about a third
 * longer, up to roughly 683 KB.
 */
const PICTURE_BYTES = 512 * 1024;

export default function ProfileDialog({ onClose }: { onClose(): void }) {
  const { user, updateProfile, logout } = useAuth();
  const navigate = useNavigate();
  const toast = useToast();
  // State without a setter, so the starting point stays fixed even if the user object is refreshed
  // while the dialog is open. An empty avatar becomes null, the same value that removing the
  // picture sets, so removing nothing does not count as a change.
  const [opened] = useState({
    display_name: user?.display_name ?? "",
    email: user?.email ?? "",
    avatar: user?.avatar || null,
  });
  const [name, setName] = useState(opened.display_name);
  const [email, setEmail] = useState(opened.email);
  const [picture, setPicture] = useState(opened.avatar);
  const { run, isBusy: saving } = useAction("保存个人信息失败");
  const fileChooser = useRef<HTMLInputElement>(null);
  const form = { display_name: name, email, avatar: picture };
  // Worked out anew on each render, so typing the old name back makes the form unchanged again and
  // disables saving.
  const isDirty = !isSame(opened, form);
  const guard = useFormGuard(isDirty, "个人信息尚未保存，确定放弃修改吗？");

  // For closing by the sheet itself: ignored during a save, and otherwise left to the guard.
  // Saving and signing out call onClose directly, as they have settled the matter already.
  function requestClose() {
    if (!saving && guard.mayClose()) onClose();
  }

  async function choosePicture({ target }: ChangeEvent<HTMLInputElement>) {
    // Taken before the input is cleared, since clearing empties its file list too. It is undefined
    // when nothing was chosen, and the present picture then stays.
    const file = target.files?.[0];
    // The same file can be chosen again.
    target.value = "";
    if (!file) return;
    if (!PICTURE_TYPES.includes(file.type)) return toast.error("请选择 PNG、JPG 或 WebP 图片");
    if (file.size > PICTURE_BYTES) return toast.error("头像图片不能超过 512KB");
    try {
      // Changes the form and its preview; nothing is sent until the user saves.
      setPicture(await readAsDataUrl(file));
    } catch {
      toast.error("图片读取失败，请换一张图片");
    }
  }

  async function save(event: FormEvent) {
    // Without this the browser would submit the form itself and load a new page.
    event.preventDefault();
    if (saving || !isDirty) return;
    const contact = email.trim();
    // An empty address is allowed, which is how a stored one is removed. The form is noValidate,
    // so this check takes the place of the browser's.
    if (contact && !isEmail(contact)) return toast.error("请输入有效的联系邮箱");
    // If the update fails, the lines after it are skipped, so the dialog stays open with what was
    // typed.
    await run(async () => {
      // The rest may have been changed in another tab or on another device, of which this page has yet to hear.
      await updateProfile(changedFields(opened, { ...form, display_name: name.trim(), email: contact }));
      toast.success("个人信息已保存");
      onClose();
    });
  }

  function signOut() {
    // Looks beyond this form: typed texts kept for this user count as well. It adds a sentence to
    // the question, which is asked in either case.
    const losesText = hasUnsavedWork() || typedTextsOf(user?.id).length > 0;
    const warning = losesText ? "\n\n还有未保存或未发送的内容，退出后将会丢失。" : "";
    if (!window.confirm(`确定退出当前账号吗？${warning}`)) return;
    // The user has just agreed to lose the changes, so the form's guard is dropped before leaving
    // could raise the question again.
    guard.forget();
    logout();
    onClose();
    // Replaces the entry, so that Back does not lead to the page that was just signed out of.
    navigate("/login", { replace: true });
  }

  return (
    <MobileSheet
      title="个人信息"
      onClose={requestClose}
      desktopDialog
      // On a phone the keyboard would cover the rest, and most come for that.
      focusInput={!useIsMobile()}
      priority={70}
      closeLabel="关闭"
      busy={saving}
      className="max-w-md"
    >
      <SheetForm busy={saving} noValidate onSubmit={save}>
        <p className="-mt-1 text-muted text-sm">管理头像、显示名称和联系邮箱</p>
        <div className="my-5 flex items-center gap-3">
          <UserAvatar
            user={{ username: user?.username ?? "", display_name: name, avatar: picture }}
            className="size-16"
            textClassName="text-2xl"
          />
          <Button icon={<ImageUp size={16} />} onClick={() => fileChooser.current?.click()}>
            更换头像
          </Button>
          {picture && (
            <Button kind="quiet" onClick={() => setPicture(null)}>
              移除
            </Button>
          )}
          <input
            ref={fileChooser}
            type="file"
            accept={PICTURE_TYPES.join(",")}
            aria-label="选择头像图片"
            hidden
            onChange={choosePicture}
          />
        </div>
        <div className="flex flex-col gap-4">
          <Field label="显示名称" hint="为空时显示登录账号">
            {(ids) => (
              <TextInput
                {...ids}
                value={name}
                maxLength={40}
                placeholder={user?.username || "你的名称"}
                onChange={(event) => setName(event.target.value)}
              />
            )}
          </Field>
          <Field label="登录账号">
            {(ids) => <TextInput {...ids} value={user?.username ?? ""} readOnly disabled />}
          </Field>
          <Field label="联系邮箱">
            {(ids) => (
              <TextInput
                {...ids}
                type="email"
                value={email}
                placeholder="name@example.com"
                onChange={(event) => setEmail(event.target.value)}
              />
            )}
          </Field>
        </div>
        <footer className="mt-6 flex items-center justify-between">
          <Button kind="danger" icon={<LogOut size={16} />} onClick={signOut} className="-ml-3">
            退出登录
          </Button>
          <Button type="submit" kind="primary" icon={<Check size={16} />} busy={saving} disabled={!isDirty}>
            保存
          </Button>
        </footer>
      </SheetForm>
    </MobileSheet>
  );
}
