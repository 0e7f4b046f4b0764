export interface User {
  id: number;
  username: string;
  display_name: string;
  email: string;
  /** An image as a data URL. */
  avatar: string | null;
  role: "admin" | "user";
  created_at: string;
}

export interface SessionStart {
  token: string;
  user: User;
}
