import { isDemoAddress, isNoReplyAddress } from "../mail";

const DEMO_LOGO = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 32 32"><rect width="32" height="32" fill="#2563eb"/><path d="M8 11h16v11H8zm0 0 8 6 8-6" fill="none" stroke="#fff" stroke-width="1.6" stroke-linejoin="round"/></svg>`;

/** Only the demonstration domain's own robots have one: a logo that nobody has checked would vouch for forged mail. */
export const logoOf = (address: string) =>
  isDemoAddress(address) && isNoReplyAddress(address) ? DEMO_LOGO : undefined;
