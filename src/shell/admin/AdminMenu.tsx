/*
 * A button with the name of the signed-in user, and a menu with the account's details and the way
 * to sign out. Signing out asks first if typed texts would be lost, then moves to the login page,
 * and ends the session only if that move took place.
 */
import { ChevronDown, LogOut } from "lucide-react";
import { useRef, useState } from "react";
import { useNavigate } from "react-router";
import { useAuth } from "@/core/session";
import { typedTextsOf } from "@/core/storage";
import { Menu, MenuItem, MenuSeparator } from "@/core/ui";

/** Who is signed in, and the way out. */
export function AdminMenu() {
  const { user, logout } = useAuth();
  const navigate = useNavigate();
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  // Empty without a user, and the round badge then shows "A"; for "lin" it shows "L".
  const name = user?.username ?? "";

  function signOut() {
    // Covers stored texts alone; an open form gets its say during the navigation.
    const losesText = typedTextsOf(user?.id).length > 0;
    if (losesText && !window.confirm("还有未保存或未发送的内容，退出后将会丢失。确定退出登录吗？")) return;
    // The move comes before the logout. Once the user is gone, RequireAuth takes the page away,
    // and a form on it could no longer hold its user back. The address is read from the window
    // afterwards, since it tells whether the move went through; if it did not, the session goes
    // on.
    navigate("/login");
    // A form on the page may have asked, and its user may stay.
    if (window.location.hash.startsWith("#/login")) logout();
  }

  return (
    <>
      <button
        ref={button}
        type="button"
        aria-label={`${name}，管理员菜单`}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="flex h-10 shrink-0 items-center gap-2 rounded-md px-1.5 transition-colors hover:bg-hover active:bg-pressed max-md:h-11"
      >
        <span className="flex size-7 items-center justify-center rounded-full bg-accent font-semibold text-on-accent text-sm">
          {name.charAt(0).toUpperCase() || "A"}
        </span>
        <span className="text-left max-sm:hidden">
          <span className="block max-w-40 truncate font-medium text-sm leading-[18px]">{name}</span>
          <span className="block text-faint text-xs">{user?.role === "admin" ? "管理员" : "用户"}</span>
        </span>
        <ChevronDown size={14} className="text-faint max-sm:hidden" />
      </button>
      {open && (
        <Menu anchor={button} label="管理员菜单" align="end" onClose={() => setOpen(false)}>
          <div className="max-w-64 px-2 py-1.5">
            <p className="truncate font-medium text-sm">{name}</p>
            <p className="min-h-4 truncate text-faint text-xs">{user?.email}</p>
          </div>
          <MenuSeparator />
          <MenuItem icon={<LogOut size={16} strokeWidth={1.75} />} onSelect={signOut}>
            退出登录
          </MenuItem>
        </Menu>
      )}
    </>
  );
}
