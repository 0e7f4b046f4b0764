/** For a field that begins with a text: a browser puts the caret before that. */
export const caretToEnd = (field: HTMLTextAreaElement | null) =>
  field?.setSelectionRange(field.value.length, field.value.length);
