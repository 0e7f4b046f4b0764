import type { Room } from "../core/rooms";
import { MAIL_AGENT_ROWS } from "./agent-rows";
import { mailWork } from "./assistant/background";
import { ASSISTANT_ROUTES } from "./assistant/routes";
import { OAUTH_ROWS } from "./connect/oauth";
import { mailEngine } from "./engine";
import { mailLevers } from "./levers";

export { AI_VETOES } from "./assistant/ai-vetoes";
export { discoverServers } from "./connect/discoverServers";
export { mailOAuth } from "./connect/oauth";
export { OAUTH_PROVIDER_NAMES } from "./connect/oauth-providers";
export { type Cursor, threadHoldsText } from "./createThreads";
export { mailEngine } from "./engine";
export { loadSanitizer } from "./html/loadSanitizer";
export { textAsHtml } from "./html/textAsHtml";
export { keepForeignText, replaces } from "./keepForeignText";
export { formatAddress, isNoReplyAddress, oneLine, parseAddresses } from "./mime/addresses";
export { buildMail } from "./mime/buildMail";
export { htmlToText } from "./mime/htmlToText";
export type * from "./mime/types";
export type * from "./records";
export { isDemoAddress } from "./servers/demo-addresses";
export { DEMO_DOMAIN } from "./servers/demo-domain";
export { demoPicture } from "./servers/demo-pictures";
export { isSignInRefused, MailFailure } from "./servers/mail-server";
export { withoutNul } from "./store/rows";
export { connectDemo, deliverDemo } from "./testing";

export const mailRoom: Room = {
  signedIn: ASSISTANT_ROUTES,
  rows: [...MAIL_AGENT_ROWS, ...OAUTH_ROWS],
  levers: mailLevers,
  reset: (backend) => mailEngine(backend).reset(),
  removeOwner(backend, owner) {
    mailWork(backend).cancelOwner(owner);
    mailEngine(backend).removeOwner(owner);
  },
  wipeRemoved(backend) {
    const { store } = mailEngine(backend);
    if (store.exists()) store.wipeRemoved();
  },
  start(backend) {
    const mail = mailEngine(backend);
    const stopWork = mailWork(backend).start();
    mail.start();
    return async () => {
      await stopWork();
      await mail.close();
    };
  },
};
