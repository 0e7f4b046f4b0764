/*
 * Records pomodoro sessions and reads them back, by date or limit, with their statistics.
 */
import { get, post, query } from "./calls";

export const pomodoro = {
  createSession: (session: object) => post("/pomodoro/sessions", session),
  sessions: ({ date, limit }: { date?: string; limit?: number } = {}) =>
    get(`/pomodoro/sessions${query({ date, limit })}`),
  stats: () => get("/pomodoro/stats"),
};
