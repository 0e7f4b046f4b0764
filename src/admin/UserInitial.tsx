import { UserAvatar } from "@/core/ui";

/** Administrators get no pictures and no display names with the list of accounts. */
export const UserInitial = ({ username }: { username: string }) => (
  <UserAvatar user={{ username, display_name: "", avatar: null }} className="size-8 rounded-full!" />
);
