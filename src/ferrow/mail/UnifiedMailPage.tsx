/*
 * Puts the unified list into the same workspace that a single folder uses.
 */
import { MailWorkspace } from "./MailWorkspace";
import { UnifiedMailList } from "./unified/UnifiedMailList";

export const UnifiedMailPage = () => <MailWorkspace list={<UnifiedMailList />} />;
