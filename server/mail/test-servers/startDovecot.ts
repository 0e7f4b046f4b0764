/*
 * Runs a Dovecot of its own for tests, in a temporary folder that holds its settings, log, state
 * and mail. A certificate has to be made first: the settings name its files, and the signed-in
 * client trusts its contents. Each launch picks two free ports, writes the settings for them,
 * starts the program and asks for a greeting until one comes or the program exits. `stop` ends the
 * program and then deletes the folder; the certificate lies in another and has its own `remove`.
 */
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import {
  chmodSync,
  chownSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { type AddressInfo, connect, createServer } from "node:net";
import { tmpdir, userInfo } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { ImapFlow } from "imapflow";

export const PASSWORD = "授权码-right";
/**
 * When the tests run as root, the mail belongs to this user, since Dovecot does not read mail as
 * root.
 */
const NOBODY = 65534;
const isRoot = process.getuid?.() === 0;

export type Certificate = ReturnType<typeof makeCertificate>;

/** Signed by itself, for "localhost" alone. */
export function makeCertificate() {
  const folder = mkdtempSync(join(tmpdir(), "certificate-"));
  const [file, keyFile] = [join(folder, "cert.pem"), join(folder, "key.pem")];
  const made =
    "req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 2 -subj /CN=localhost";
  const args = [
    ...made.split(" "),
    "-addext",
    "subjectAltName=DNS:localhost",
    "-keyout",
    keyFile,
    "-out",
    file,
  ];
  execFileSync("openssl", args, { stdio: "ignore" });
  const remove = () => rmSync(folder, { recursive: true });
  return { file, keyFile, cert: readFileSync(file), key: readFileSync(keyFile), remove };
}

async function freePorts(count: number) {
  const servers = Array.from({ length: count }, () => createServer().listen(0, "127.0.0.1"));
  await Promise.all(servers.map((server) => once(server, "listening")));
  const ports = servers.map((server) => (server.address() as AddressInfo).port);
  await Promise.all(servers.map((server) => once(server.close(), "close")));
  return ports;
}

interface Options {
  /** Without IDLE, MOVE, UIDPLUS and CONDSTORE. */
  isPoor?: boolean;
  /** Where it asks whose access token this is. */
  tokenUrl?: string;
}

function settings(
  folder: string,
  certificate: Certificate,
  [tls, starttls]: number[],
  { isPoor, tokenUrl }: Options,
) {
  const { username, uid, gid } = userInfo();
  // A function, so that `id` runs only where it is needed: without root Dovecot cannot switch to
  // users of its own, and has to run as the current one.
  const asOneself = () => `default_login_user = ${username}
    default_internal_user = ${username}
    default_internal_group = ${execFileSync("id", ["-gn"], { encoding: "utf8" })}`;
  const special = (name: string) => `mailbox ${name} {\nspecial_use = \\${name}\nauto = subscribe\n}`;
  // The empty `chroot` lines are for running without root, which a change of root needs. Mode 0
  // turns off the listener by which Dovecot slows down an address after failed sign-ins, as all
  // tests come from the same one. For a poor server the list of capabilities is replaced, so what
  // it leaves out is not offered.
  return `
    base_dir = ${folder}/run
    state_dir = ${folder}/state
    log_path = ${folder}/log
    protocols = imap
    listen = 127.0.0.1
    ssl_cert = <${certificate.file}
    ssl_key = <${certificate.keyFile}
    mail_location = maildir:${folder}/mail/%u
    mail_fsync = never
    mail_max_userip_connections = 100
    first_valid_uid = 1
    auth_mechanisms = plain ${tokenUrl ? "xoauth2" : ""}
    auth_failure_delay = 0
    ${isRoot ? "" : asOneself()}
    ${isPoor ? "imap_capability = IMAP4rev1 LITERAL+" : ""}
    passdb {\ndriver = static\nargs = password=${PASSWORD}\nmechanisms = plain\n}
    ${tokenUrl ? `passdb {\ndriver = oauth2\nmechanisms = xoauth2\nargs = ${folder}/oauth2.conf\n}` : ""}
    userdb {\ndriver = static\nargs = uid=${isRoot ? NOBODY : uid} gid=${isRoot ? NOBODY : gid} home=${folder}/mail/%u\n}
    namespace inbox {\ninbox = yes\n${["Sent", "Drafts", "Junk", "Trash"].map(special).join("\n")}\n}
    service imap-login {
      chroot =
      inet_listener imap {\nport = ${starttls}\n}
      inet_listener imaps {\nport = ${tls}\n}
    }
    service anvil {
      chroot =
      unix_listener anvil-auth-penalty {\nmode = 0\n}
    }
  `;
}

const greets = (port: number) =>
  new Promise<boolean>((resolve) => {
    // `close` follows an error and the timeout too, so it alone gives the false answer. After a
    // greeting the promise is already settled, and the `false` that comes with `destroy` changes
    // nothing.
    const socket = connect(port, "127.0.0.1").on("error", () => {});
    socket.setTimeout(5000, () => socket.destroy());
    socket.on("close", () => resolve(false));
    socket.once("data", (greeting) => {
      resolve(String(greeting).startsWith("* OK"));
      socket.destroy();
    });
  });

export type Dovecot = Awaited<ReturnType<typeof startDovecot>>;

/** A real IMAP server on loopback, at which every address has a mailbox. */
export async function startDovecot(program: string, certificate: Certificate, options: Options = {}) {
  const folder = mkdtempSync(join(tmpdir(), "dovecot-"));
  // `mkdtempSync` lets only its owner in, but Dovecot's other users have to pass through here.
  chmodSync(folder, 0o755);
  const giveAway = (path: string) => isRoot && chownSync(path, NOBODY, NOBODY);
  mkdirSync(join(folder, "mail"));
  giveAway(join(folder, "mail"));
  writeFileSync(
    join(folder, "oauth2.conf"),
    `tokeninfo_url = ${options.tokenUrl}\nusername_attribute = email\n`,
  );

  // It cannot choose ports itself, and another test may take ours before it has them.
  async function launch(attempts: number) {
    const [tls = 0, starttls = 0] = await freePorts(2);
    writeFileSync(join(folder, "dovecot.conf"), settings(folder, certificate, [tls, starttls], options));
    // `-F` keeps it in the foreground, so `child` is Dovecot itself: its `exitCode` shows a failed
    // start, and `kill` reaches it.
    const child = spawn(program, ["-F", "-c", join(folder, "dovecot.conf")], {
      stdio: ["ignore", "ignore", "pipe"],
    });
    let said = "";
    child.stderr.on("data", (text) => {
      said += text;
    });
    while (child.exitCode === null) {
      // The port for STARTTLS greets in clear text; the other would wait for a TLS handshake.
      if (await greets(starttls)) return { child, ports: { tls, starttls } };
      await wait(20);
    }
    if (attempts > 1) return launch(attempts - 1);
    throw new Error(`Dovecot did not start: ${said}`);
  }
  const { child, ports } = await launch(3);

  return {
    ports,
    /** Another mail program, signed in. */
    async client(address: string, port = ports.tls) {
      const client = new ImapFlow({
        host: "127.0.0.1",
        servername: "localhost",
        port,
        secure: true,
        tls: { ca: certificate.cert },
        auth: { user: address, pass: PASSWORD },
        disableAutoIdle: true,
        logger: false,
      });
      await client.on("error", () => {}).connect();
      return client;
    },
    /** Writes read mail straight into the inbox of a new address, which is quick enough for many thousands. */
    stock(address: string, count: number, mailOf: (number: number) => { raw: Buffer; time: number }) {
      // The empty part comes first, as it makes the folder that the other three lie in. An address
      // that already has one makes `mkdirSync` throw.
      for (const part of ["", "cur", "new", "tmp"]) {
        mkdirSync(join(folder, "mail", address, part));
        giveAway(join(folder, "mail", address, part));
      }
      for (let number = 1; number <= count; number++) {
        const { raw, time } = mailOf(number);
        const seconds = Math.floor(time / 1000);
        // Mail 7 of 500 bytes at 1700000000999 becomes `1700000000.M7.test,S=500,W=500:2,S`; the
        // last `S` marks it as read. `W` is the size with CRLF line ends, so `raw` has to have
        // these already.
        const file = join(
          folder,
          "mail",
          address,
          "cur",
          `${seconds}.M${number}.test,S=${raw.length},W=${raw.length}:2,S`,
        );
        writeFileSync(file, raw, { mode: 0o644 });
        // Dovecot takes the time of arrival from the file's.
        utimesSync(file, seconds, seconds);
      }
    },
    async stop() {
      child.kill();
      // An `exit` that has already happened would be waited for without end.
      if (child.exitCode === null) await once(child, "exit");
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
