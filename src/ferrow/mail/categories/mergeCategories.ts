import type { MailCategory } from "common/webmail-settings";

/** The server's categories with the user's changes laid over them, in their order. */
export const mergeCategories = (defaults: MailCategory[] = [], stored: Partial<MailCategory>[] = []) =>
  defaults
    .map((category) => ({ ...category, ...stored.find(({ id }) => id === category.id) }))
    .sort((one, other) => one.order - other.order);
