export { playedAccount, SERVICE as WEREAD_SERVICE } from "./account";
export { WEREAD_DESK } from "./desk-section";
export * from "./service";
export { currentCode, heldBooks, openStandIn } from "./stand-in";
