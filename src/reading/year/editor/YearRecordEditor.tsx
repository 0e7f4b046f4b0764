/*
 * Shows the dialog in which one reading record is written, both for a new record and for a stored
 * one. Its fields write straight into the editor store, as do the catalogue and WeRead sections,
 * so saving takes no values from here and just calls the store. While a save or deletion runs, the
 * fields are disabled and the dialog refuses to close. Once the work succeeds, the store closes
 * the editor; after a failure the dialog stays with what was typed.
 */
import { YEAR_RECORD_LIMITS, type YearRecordStatus } from "common/reading";
import { Star, X } from "lucide-react";
import { ChangedElsewhere } from "@/core/saving/ChangedElsewhere";
import {
  Button,
  classes,
  Field,
  IconButton,
  Modal,
  Select,
  TextInput,
  useFocusThrough,
  useIsMobile,
} from "@/core/ui";
import { LONG_STATUS_LABELS, withStatus } from "../../rules/year";
import { useReadingStore } from "../../state/context";
import { useEditor, useEditorStore } from "../state/context";
import { CatalogSection } from "./CatalogSection";
import { WeReadSection } from "./WeReadSection";

export function YearRecordEditor() {
  const { mayLeave } = useReadingStore();
  const { close: closeEditor, saveRecordForm, deleteRecord, keepOwn, takeTheirs } = useEditorStore();
  // Goes with refusals, keepOwn and takeTheirs to ChangedElsewhere as one form object, through
  // which the user settles the parts that were changed here and elsewhere.
  const changedTwice = useEditor((state) => state.changedTwice);
  const refusals = useEditor((state) => state.refusals);
  const isPhone = useIsMobile();
  // A new record is created under this year, so the header names the archive it will go to.
  const year = useEditor((state) => state.year);
  // Decides the headings and whether there is a delete button; a new record has no id that could
  // be deleted.
  const isNew = useEditor((state) => state.target === "new");
  const isSaving = useEditor((state) => state.isSaving);
  // Gives a boolean rather than the title, so its value changes only when the title becomes blank
  // or stops being so. saveRecordForm makes the same check, and a title of spaces counts as none.
  const hasTitle = useEditor((state) => state.form.title.trim() !== "");
  useFocusThrough(isSaving);
  // The order matters: during a save nothing is asked and nothing closes, and only after mayLeave
  // agrees does the store's close run, which forgets the unsaved edits. The cross, the cancel
  // button and the modal itself share this path.
  const close = () => !isSaving && mayLeave() && closeEditor();

  return (
    <Modal
      aria-label={isNew ? "新增阅读记录" : "编辑阅读记录"}
      onClose={close}
      startAt="field"
      overlayClassName={classes("mobile-sheet-overlay", isPhone && "mobile-sheet-overlay--bottom")}
      className={classes("mobile-sheet", isPhone && "mobile-sheet--bottom")}
    >
      <header className="mobile-sheet-header items-start pb-2.5">
        <div className="min-w-0 flex-1 pt-2">
          <p className="text-faint text-xs">{year} 阅读档案</p>
          <h2 className="font-semibold text-xl">{isNew ? "记下一本书" : "编辑阅读记录"}</h2>
          <p className="text-muted text-sm">读完后按月份归档，正在读的书无需填写日期。</p>
        </div>
        <IconButton label="关闭" onClick={close}>
          <X size={18} />
        </IconButton>
      </header>
      <div className="mobile-sheet-content pb-0">
        {/* What is typed while the record is being stored would go with the editor. */}
        <fieldset disabled={isSaving} className="contents">
          <RecordFields />
          <CatalogSection />
          <WeReadSection />
          <ChangedElsewhere form={{ changedTwice, refusals, keepOwn, takeTheirs }} />
        </fieldset>
      </div>
      <footer className="flex shrink-0 justify-end gap-2 border-line border-t px-5 py-3">
        {!isNew && (
          <Button kind="danger" disabled={isSaving} onClick={deleteRecord} className="-ml-3 mr-auto">
            删除
          </Button>
        )}
        <Button onClick={close}>取消</Button>
        <Button kind="primary" busy={isSaving} disabled={!hasTitle} onClick={saveRecordForm}>
          保存记录
        </Button>
      </footer>
    </Modal>
  );
}

/**
 * Each field sends just its own part to edit, except the status, which goes through withStatus so
 * that whatever depends on it changes in the same step. The month field exists only while the
 * status is "finished", and shows a null month as an empty string to keep the input controlled.
 * Pressing the star that equals the rating clears it: with a rating of 3, star 3 gives null and
 * star 4 gives 4. Stars up to the rating are filled, and null counts as 0, so none is.
 */
function RecordFields() {
  const { edit } = useEditorStore();
  const form = useEditor((state) => state.form);

  return (
    <div className="grid grid-cols-2 gap-3 pb-3">
      <Field label="书名" className="max-md:col-span-2">
        {(ids) => (
          <TextInput
            {...ids}
            maxLength={YEAR_RECORD_LIMITS.title}
            placeholder="读了哪一本？"
            value={form.title}
            onChange={({ target }) => edit({ title: target.value })}
          />
        )}
      </Field>
      <Field label="作者" className="max-md:col-span-2">
        {(ids) => (
          <TextInput
            {...ids}
            maxLength={YEAR_RECORD_LIMITS.author}
            placeholder="可选"
            value={form.author}
            onChange={({ target }) => edit({ author: target.value })}
          />
        )}
      </Field>
      <Field label="状态">
        {(ids) => (
          <Select
            {...ids}
            value={form.status}
            onChange={({ target }) => edit(withStatus(form, target.value as YearRecordStatus))}
          >
            {Object.entries(LONG_STATUS_LABELS).map(([status, label]) => (
              <option key={status} value={status}>
                {label}
              </option>
            ))}
          </Select>
        )}
      </Field>
      {form.status === "finished" && (
        <Field
          label={
            <>
              读完月份 <span className="font-normal text-faint text-xs">可选</span>
            </>
          }
        >
          {(ids) => (
            <TextInput
              {...ids}
              type="month"
              // For browsers that have no month field.
              placeholder="2024-03"
              value={form.finished_on ?? ""}
              onChange={({ target }) => edit({ finished_on: target.value })}
            />
          )}
        </Field>
      )}
      <fieldset className="col-span-2">
        <legend className="font-medium text-muted text-sm">我的评分</legend>
        <div className="-ml-1.5 flex">
          {[1, 2, 3, 4, 5].map((stars) => (
            <IconButton
              key={stars}
              label={`${stars} 星`}
              aria-pressed={stars === form.rating}
              onClick={() => edit({ rating: stars === form.rating ? null : stars })}
            >
              <Star
                size={20}
                strokeWidth={1.5}
                className={classes(stars <= (form.rating ?? 0) && "fill-current text-warning")}
              />
            </IconButton>
          ))}
        </div>
      </fieldset>
    </div>
  );
}
