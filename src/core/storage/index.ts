export {
  type BrowserStore,
  localStore,
  type OtherTabWrite,
  onOtherTabWrite,
  sessionStore,
} from "./browser-store";
