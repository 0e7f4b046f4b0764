/** For long texts: says that the server will not take one. A `maxLength`, as short fields have it, cuts a paste unasked. */
export const tooLongText = (name: string, { length }: string, most: number) =>
  length > most ? `${name}最多 ${most} 个字，现在有 ${length} 个` : undefined;
