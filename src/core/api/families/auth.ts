import type { SessionStart, User } from "common/account";
import { get, post, put } from "./calls";

export interface Credentials {
  username: string;
  password: string;
  remember: boolean;
}

export const auth = {
  login: (credentials: Credentials) => post<SessionStart>("/auth/login", credentials),
  logout: () => post("/auth/logout"),
  register: (data: { username: string; email: string; password: string }) =>
    post<SessionStart>("/auth/register", data),
  me: () => get<{ user: User }>("/auth/me"),
  updateProfile: (profile: Partial<User>) => put<{ user: User }>("/auth/profile", profile),
  changePassword: (data: { old_password: string; new_password: string }) =>
    put<{ token: string }>("/auth/password", data),
};
