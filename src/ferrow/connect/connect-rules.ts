import {
  createServerSettings,
  type MailProviderPreset,
  mailProviderPresets,
  type ServerSettings,
} from "common/mail-presets";

export interface MailboxServers {
  imap: ServerSettings;
  smtp: ServerSettings;
  serverSavesSent: boolean;
}

export interface ProviderHints {
  note?: string;
  helpUrl?: string;
  oauthProvider?: string;
  requiresOAuth?: boolean;
}

const domainOf = (address: string) => address.slice(address.indexOf("@") + 1).toLowerCase();

export const presetOfAddress = (address: string) =>
  mailProviderPresets.find(({ domains }) => domains.includes(domainOf(address)));

/** Also by an address: what stands before its @ is nothing of the provider's. */
export const searchPresets = (search: string) =>
  mailProviderPresets.filter(({ name, domains }) =>
    [name, ...domains].join(" ").toLowerCase().includes(domainOf(search.trim())),
  );

export const serversOfPreset = (
  { imap, smtp, serverSavesSent }: MailProviderPreset,
  username: string,
): MailboxServers => ({
  imap: { ...imap, username },
  smtp: { ...smtp, username },
  serverSavesSent,
});

export const guessServers = (username: string): MailboxServers => ({
  imap: { ...createServerSettings(`imap.${domainOf(username)}`, 993, "tls"), username },
  smtp: { ...createServerSettings(`smtp.${domainOf(username)}`, 465, "tls"), username },
  serverSavesSent: false,
});

export const areServersComplete = ({ imap, smtp }: MailboxServers) =>
  [imap, smtp].every(({ host, port, username }) => host && port && username);

export const imapOAuthStartUrl = (provider: string, email: string) =>
  `/ferrow/api/imap-oauth/${provider}/start?email=${encodeURIComponent(email)}`;
