import { DEMO_DOMAIN } from "./demo-domain";

export const DEMO_NAME = "演示邮箱（仅本机）";

export const isDemoAddress = (address: string) => address.toLowerCase().endsWith(`@${DEMO_DOMAIN}`);

/** The second address that every demonstration mailbox has. */
export const demoAlias = (address: string) => address.replace("@", "+work@");

/** The mailbox that an address or its alias leads to. */
export const demoHome = (address: string) => address.toLowerCase().replace("+work@", "@");
