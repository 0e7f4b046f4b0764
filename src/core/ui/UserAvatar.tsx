/*
 * Shows a user's picture, or the first letter of the name when there is none or it fails to load.
 */
import type { User } from "common/account";
import { useState } from "react";
import { classes } from "./classes";

interface UserAvatarProps {
  user: Pick<User, "username" | "display_name" | "avatar"> | null;
  /** Its size. */
  className?: string;
  /** The size of the letter that stands in for a picture. */
  textClassName?: string;
}

export function UserAvatar({ user, className = "size-8", textClassName = "text-sm" }: UserAvatarProps) {
  // Holds the address that failed, not a flag, so that a new picture is tried without a reset.
  const [broken, setBroken] = useState<string>();
  // `||` also passes over an empty or blank display name.
  const name = user?.display_name?.trim() || user?.username || "用户";
  const picture = user?.avatar;
  // Takes a whole code point, so a surrogate pair is not cut in half.
  const [letter = ""] = name;
  return (
    <span
      className={classes(
        "relative inline-flex shrink-0 select-none items-center justify-center overflow-hidden rounded-lg bg-linear-to-br from-[#5a7be8] to-[#2f4fb8] font-semibold text-white",
        className,
        textClassName,
      )}
    >
      {picture && picture !== broken ? (
        <img
          src={picture}
          alt={`${name}的头像`}
          onError={() => setBroken(picture)}
          className="absolute inset-0 size-full object-cover"
        />
      ) : (
        letter.toUpperCase()
      )}
    </span>
  );
}
