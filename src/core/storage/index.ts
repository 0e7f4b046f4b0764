export {
  type BrowserStore,
  localStore,
  type OtherTabWrite,
  onOtherTabWrite,
  sessionStore,
  TYPED,
  typedTextsOf,
} from "./browser-store";
export { holdKey, keysLeft } from "./held-keys";
