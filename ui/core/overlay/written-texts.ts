import { isKeptText } from "../stores/kept-text";

/** What a form keeps by itself is there again when the dialog is opened anew. A search is no loss. */
const TEXT_OF_A_FORM =
  ":is(form:not([data-keeps-draft]), .dialog-fields, .dialog-line) :is(textarea, input:not([type], [role=searchbox]), input[type=text])";

/** What somebody has written into the forms of a dialog, and would lose with it. */
export class WrittenTexts {
  private readonly fields = new Set<HTMLInputElement | HTMLTextAreaElement>();

  note(target: EventTarget): void {
    const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
    if (isField && target.matches(TEXT_OF_A_FORM)) this.fields.add(target);
  }

  /** Also what was written before the page was loaded anew, and is there again in `dialog`. */
  isAny(dialog: HTMLElement | null): boolean {
    const all = dialog?.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>(TEXT_OF_A_FORM) ?? [];
    return [...all].some((field) => field.value.trim() !== "" && (this.fields.has(field) || isKeptText(field.value)));
  }
}
