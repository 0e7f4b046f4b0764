/*
 * Fixed text that presents the vault; it takes no props, so the vault's status does not alter it.
 */
import { AppBrandIcon, Chip } from "@/core/ui";

/**
 * The last paragraph goes below 700px, the width from which `PasswordsPage` sets this text and the
 * entry card side by side.
 */
export const VaultIntroduction = () => (
  <div className="flex flex-col items-start gap-4">
    <p className="flex items-center gap-2 text-muted text-sm">
      <span className="size-1.5 rounded-full bg-accent" />
      Kelvadore · 私人密码库
    </p>
    <AppBrandIcon width={76} height={76} alt="Tavi陪你保管重要的账号" />
    <h2 className="font-semibold text-[1.75rem] leading-snug">
      把密码放好，<span className="block text-muted">给记忆留点空间。</span>
    </h2>
    <p className="text-muted">
      账号、密码与安全备注，集中收好。
      <br />
      需要时，轻松找到。
    </p>
    <div className="flex gap-2">
      <Chip>账号密码</Chip>
      <Chip>安全备注</Chip>
      <Chip>多端同步</Chip>
    </div>
    <p className="text-faint text-sm max-[700px]:hidden">
      密码先在你的设备上加密，
      <br />
      再以密文保存在Kelvadore服务器。
    </p>
  </div>
);
