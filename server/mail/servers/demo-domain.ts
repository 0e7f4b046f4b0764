/** Every address at this domain opens the demonstration mailbox. */
export const DEMO_DOMAIN = "demo.quorvane.test";
