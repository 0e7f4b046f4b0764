/*
 * Gives the editor component through `later`, behind a dynamic import.
 */
import { later } from "@/core/ui";

export const CloudNoteEditor = later(() => import("./CloudNoteEditor"));
