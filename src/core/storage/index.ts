export {
  type BrowserStore,
  localStore,
  type OtherTabWrite,
  onOtherTabWrite,
  sessionStore,
  TYPED,
} from "./browser-store";
