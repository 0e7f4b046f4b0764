/*
 * Times the opening of a long cloud note and single letters typed into it, at 2 kB and at 200 kB.
 * openNote seeds an account and keeps one page on the long note for all typing runs, while each
 * opening run gets a fresh page.
 */
import { register } from "../tests/support/test";
import {
  aimAt,
  inputToPaint,
  interleaved,
  openPage,
  openToPaint,
  percentile95,
  type Row,
  ratioRow,
  showing,
  type Tools,
  withNewPage,
} from "./tools";

const FIRST_PARAGRAPH = "#cloud-note-rich-editor > p";

async function openNote(tools: Tools, kilobytes: number) {
  const account = await register(tools.backend);
  const { long, ids } = (await tools.backend.lever("cloud-notes", {
    user: account.user.id,
    notes: 5,
    kilobytes,
  })) as { long: number; ids: number[] };
  const address = `/#/cloud-notes?note=${long}`;
  const page = await openPage(tools, account);
  await openToPaint(page, address, FIRST_PARAGRAPH);
  const paragraph = page.locator(FIRST_PARAGRAPH).first();
  // Puts the caret into the paragraph: the typing runs press their key wherever the focus is.
  await paragraph.click();
  return {
    /** From a short note, so that the editor's code is there and only the note's own cost is left. */
    opening: () =>
      withNewPage(tools, account, async (fresh) => {
        await openToPaint(fresh, `/#/cloud-notes?note=${ids[0]}`, FIRST_PARAGRAPH);
        const click = await aimAt(fresh.locator("[data-note-id]").getByText("长文"));
        // The short note already shows a paragraph, so the heading is what tells that the long one
        // has come.
        return inputToPaint(fresh, click, "#cloud-note-rich-editor > h2");
      }),
    async typing() {
      // Read anew for each run, since each letter makes the paragraph longer.
      const length = (await paragraph.textContent())?.length;
      const hasGrown = showing(
        (before) => document.querySelector("#cloud-note-rich-editor > p")?.textContent.length !== before,
        length,
      );
      return inputToPaint(page, () => page.keyboard.press("a"), hasGrown);
    },
  };
}

export async function cloudEditor(tools: Tools): Promise<Row[]> {
  const [small, large] = [await openNote(tools, 2), await openNote(tools, 200)];
  const opening = await interleaved(5, [small, large], (note) => note.opening());
  const typing = await interleaved(200, [small, large], (note) => note.typing());
  return [
    ratioRow("Opening a cloud note, 200 kB against 2 kB", opening, 3),
    ratioRow("A letter typed into it, 95th percentile", typing, 2, { of: percentile95 }),
  ];
}
