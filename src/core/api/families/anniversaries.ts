import type { Anniversary, AnniversaryReminder } from "common/anniversaries";
import { get, type Id, post, put, remove, underKey } from "./calls";

export const anniversariesApi = {
  list: () => get<Anniversary[]>("/anniversaries"),
  create: (anniversary: object, key?: string) =>
    post<Anniversary>("/anniversaries", anniversary, underKey(key)),
  update: (id: Id, patch: object) => put<Anniversary>(`/anniversaries/${id}`, patch),
  delete: (id: Id) => remove(`/anniversaries/${id}`),
  /** The reminders due on a day, "yyyy-MM-dd". */
  reminders: (today: string) => post<AnniversaryReminder[]>("/anniversaries/reminders/check", { today }),
  dismiss: (reminderId: Id) => post(`/anniversaries/reminders/${reminderId}/dismiss`),
};
