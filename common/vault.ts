/** The vault lies outside the system; this is all that we know of it. */
export interface VaultStatus {
  available: boolean;
  /** Absolute; empty where there is no vault. */
  url: string;
  /** How vault accounts are made: not at all, at once, or after a check of the mail address. */
  registrationMode: "closed" | "direct" | "email";
}
