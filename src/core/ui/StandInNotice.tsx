import type { StandIn } from "common/stand-ins";
import { FlaskConical } from "lucide-react";
import { API_ORIGIN } from "../host";
import { Notice } from "./Notice";
import { OutsideLink } from "./OutsideLink";

/** The desk is a page of the backend, which a shell's client does not share an origin with. */
export const outsideAddress = (address: string) => (address.startsWith("/") ? API_ORIGIN + address : address);

interface StandInNoticeProps {
  /** The name of the real service. */
  label: string;
  /** Its status answer. */
  status: StandIn | undefined;
  className?: string;
}

/** Says that a stand-in plays the service, and leads to its desk. Nothing for a real service. */
export function StandInNotice({ label, status, className }: StandInNoticeProps) {
  if (!status?.stand_in) return null;
  return (
    <Notice tone="accent" icon={<FlaskConical size={15} />} className={className}>
      模拟服务：未连接真实的{label}，这里的操作不会到达它。
      {status.desk_url && (
        <OutsideLink
          href={outsideAddress(status.desk_url)}
          className="whitespace-nowrap font-medium underline underline-offset-2 max-md:py-3"
        >
          打开模拟服务台
        </OutsideLink>
      )}
    </Notice>
  );
}
