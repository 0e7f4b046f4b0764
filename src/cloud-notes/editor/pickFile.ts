/** Opens the system's picker. Each call has a field of its own, so the same file can be chosen again. */
export function pickFile(accept: string, take: (file: File) => void) {
  const field = Object.assign(document.createElement("input"), { type: "file", accept, hidden: true });
  field.addEventListener("cancel", () => field.remove());
  field.addEventListener("change", () => {
    const file = field.files?.[0];
    field.remove();
    if (file) take(file);
  });
  // Phones forget a field that is not in the page while their picker is open.
  document.body.append(field);
  field.click();
}
