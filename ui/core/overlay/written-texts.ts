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

  isAny = (): boolean => [...this.fields].some((field) => field.isConnected && field.value.trim() !== "");
}
