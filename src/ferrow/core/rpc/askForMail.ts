import { pageUser, setPageUser } from "../page-user";
import { askEarly } from "./early-answers";
import { API, RPC_ENDPOINT, withUser } from "./transport";

const parsed = async (answer: Promise<string | undefined>) => JSON.parse((await answer) ?? "null");

/** Worded as the client's library does it: the client takes only the answer to the same question. */
function askProcedure(path: string, input?: object) {
  const headers = withUser({ "Content-Type": "application/json" });
  const body = JSON.stringify({ json: input });
  return askEarly(`${RPC_ENDPOINT}/${path}`, { method: "POST", headers, body });
}

const FIRST_PAGE = { cursor: "", direction: "forward" };

/** The list that the address shows, unless a search narrows it. */
async function askForList() {
  const mailbox = askProcedure("connections.getDefault");
  const folder = /^\/ferrow\/mail\/(\w+)$/.exec(location.pathname)?.[1];
  const keys = new URLSearchParams(location.search);
  if (folder === "unified") {
    askProcedure("mail.listUnifiedInbox", { q: "", folder: keys.get("folder") ?? "inbox", ...FIRST_PAGE });
  } else if (folder) {
    const labelIds = keys.get("labels")?.split(",") ?? [];
    const connectionId = (await parsed(mailbox))?.result.data.json?.id;
    if (connectionId)
      askProcedure("mail.listThreads", { q: "", folder, labelIds, connectionId, ...FIRST_PAGE });
  }
}

/** Asks for what the first rows need. The session comes first: it says which changes the other answers know. */
export async function askForMail() {
  const session = await parsed(askEarly(`${API}/session`, { headers: withUser(undefined) }));
  setPageUser(session?.data.user?.id);
  if (!pageUser() || !session?.data.user) return;
  askProcedure("connections.list");
  askProcedure("settings.get");
  askForList();
}
