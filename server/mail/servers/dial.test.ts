import type { ServerAddress } from "common/mail-presets";
import { expect, test, vi } from "vitest";
import { dial } from "./dial";

// As a proxy program answers every name, and the system a number in any spelling.
vi.mock("node:dns", () => ({
  lookup: (_name: string, _options: object, answer: (error: null, found: object[]) => void) =>
    answer(null, [{ address: "198.18.0.7", family: 4 }]),
}));

test.each<[string, number, ServerAddress["security"], string]>([
  ["imap.example.com", 993, "tls", "198.18.0.7"],
  ["smtp.example.com", 587, "starttls", "198.18.0.7"],
  ["router.example.com", 22, "starttls", "内网"],
  ["0xc6.0x12.7", 993, "tls", "内网"],
  ["１９８.18.0.7", 993, "tls", "内网"],
  ["3323068423", 587, "starttls", "内网"],
])("%s, port %d with %s, leads to %s", async (host, port, security, expected) => {
  const outcome = await dial({ host, port, security }).then(
    ({ host }) => host,
    ({ message }: Error) => message,
  );
  expect(outcome).toContain(expected);
});
