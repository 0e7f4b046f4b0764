/*
 * Renders a router link that looks like a button and ends in a chevron, so following it loads no
 * new document.
 */
import { ChevronRight } from "lucide-react";
import { Link } from "react-router";
import { buttonLook } from "@/core/ui";

export const SettingsLinkButton = ({ to, label }: { to: string; label: string }) => (
  <Link to={to} className={buttonLook()}>
    {label}
    <ChevronRight size={14} className="-mr-1 text-faint" />
  </Link>
);
