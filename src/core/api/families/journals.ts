import { get, type Id, put, query, remove } from "./calls";

export const journals = {
  list: ({ date, start_date, end_date }: { date?: string; start_date?: string; end_date?: string } = {}) =>
    get(`/journals${query({ date, start_date, end_date })}`),
  get: (id: Id) => get(`/journals/${id}`),
  update: (id: Id, patch: object) => put(`/journals/${id}`, patch),
  delete: (id: Id) => remove(`/journals/${id}`),
};
