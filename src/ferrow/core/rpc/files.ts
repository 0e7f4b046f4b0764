import { pageUser } from "../page-user";
import { API, hostWindow, tellHost, withUser } from "./transport";

/** For the page's own elements, which send no headers. */
export const fileAddress = (path: string) => `${API}/${path}?user=${pageUser()}`;

export const isFileAddress = (address: string) => address.startsWith(`${API}/uploads/`);

/** The bytes of a file. However long a slow line takes, it has no time limit. */
export async function fetchFile(path: string): Promise<Blob> {
  const response = await fetch(`${API}/${path}`, { headers: withUser(undefined) });
  if (response.status === 401) tellHost({ type: "mail.reconnect" });
  if (!response.ok) throw new Error("Attachment data not found");
  return response.blob();
}

/** The page around this frame sends it, so that it arrives also when the frame goes. */
export async function sendFile(path: string, body: Blob) {
  const headers = withUser({ "Content-Type": "application/octet-stream" });
  const carrier = hostWindow() ?? globalThis;
  const response = await carrier.fetch(`${API}/${path}`, { method: "POST", headers, body });
  if (response.status === 401) tellHost({ type: "mail.reconnect" });
  if (!response.ok) throw new Error(`The server answered ${response.status}`);
}
