/** An error in a client, as it is sent to the server. */
export interface ClientErrorReport {
  error_id: string;
  version: string;
  route: string;
  name: string;
  message: string;
  stack: string;
  component_stack: string;
  platform: string;
  reported_at: string;
}
