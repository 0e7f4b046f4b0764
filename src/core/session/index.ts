export { AuthProvider, useAuth } from "./AuthProvider";
export { storedUser } from "./stored-session";
