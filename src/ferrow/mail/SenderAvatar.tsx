/*
 * Shows a sender's logo where one can be fetched, and otherwise the initial of the name or, if
 * that is empty, of the address. The letter also stands in while the query loads or when it fails.
 */
import { useQuery } from "@tanstack/react-query";
import { memo } from "react";
import { classes } from "@/core/ui/classes";
import { HOUR } from "../core/data/ages";
import { useRpc } from "../core/rpc";
import { initialLetter } from "../core/text/names";

/**
 * A logo counts as fresh for a day but stays cached for seven once unused, so an older one can be
 * shown while it is fetched again.
 */
const LOGO_AGES = { staleTime: 24 * HOUR, gcTime: 7 * 24 * HOUR, meta: { noGlobalError: true } };

interface SenderAvatarProps {
  email?: string;
  name?: string;
  hasLogo: boolean;
  /** Its size and shape. */
  className?: string;
}

export const SenderAvatar = memo(({ email = "", name, hasLogo, className = "size-8" }: SenderAvatarProps) => {
  // Without hasLogo the query is disabled and sends no request.
  const lookUp = useRpc().bimi.getByEmail.queryOptions({ email }, { ...LOGO_AGES, enabled: hasLogo });
  const logo = useQuery(lookUp).data?.logo?.svgContent;
  return (
    <span aria-hidden className={classes("sender-avatar", className)}>
      {logo ? (
        // As a picture, a stranger's drawing can neither run script nor fetch anything.
        <img alt="" src={`data:image/svg+xml,${encodeURIComponent(logo)}`} className="size-full bg-raised" />
      ) : (
        initialLetter(name || email)
      )}
    </span>
  );
});
