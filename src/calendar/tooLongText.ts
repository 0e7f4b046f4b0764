/** Says that the server will not take a text. A field with a `maxLength` cuts a long paste without a word. */
export const tooLongText = (name: string, { length }: string, most: number) =>
  length > most ? `${name}最多 ${most} 个字，现在有 ${length} 个` : undefined;
