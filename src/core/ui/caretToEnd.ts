/**
 * For a field that begins with a text: a browser puts the caret before that. Safari before 18.4 gives such a field the
 * focus, too, so an empty one is left alone.
 */
export function caretToEnd(field: HTMLTextAreaElement | null) {
  if (field?.value) field.setSelectionRange(field.value.length, field.value.length);
}
