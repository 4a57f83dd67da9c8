/*
 * Lists the forms with their totals and opens the builder, the runner or the submissions above the
 * list. The loaded list is what the page shows, and changes are written into it directly.
 * Publishing and deleting show at once and are taken back on failure, while saving waits for the
 * service and first looks for clashes with changes by others. These writes go through
 * page.changes.run. A submission from the runner loads the list again instead, as the counts come
 * with the forms.
 */
import {
  askConfirm,
  Bones,
  Button,
  clashText,
  EmptyState,
  failureText,
  ListStates,
  StatTile,
  StatTiles,
  useLatest,
  useShownPart,
} from "@core";
import type { UiMode } from "@shared/bridge";
import { ClipboardList, Globe, Inbox, Plus } from "lucide-react";
import { useState } from "react";
import {
  type CrewlineForm,
  createCrewlineForm,
  deleteCrewlineForm,
  listCrewlineForms,
  publishCrewlineForm,
  unpublishCrewlineForm,
  updateCrewlineForm,
} from "../../../crewline";
import { BoardFrame } from "../frame/board-frame";
import { useBoardLoad, useBoardPage, useQuietRefresh } from "../frame/use-board-page";
import { FormBuilder } from "./form-builder";
import { FormCard } from "./form-card";
import { changedParts, clashesIn, type FormSaveInput } from "./form-draft";
import { FormRunner } from "./form-runner";
import { FormSubmissionsView } from "./form-submissions-view";
import "./forms.css";

/** What covers the list. */
type FormsPageView =
  { kind: "builder"; form: CrewlineForm | null } | { kind: "runner" | "submissions"; form: CrewlineForm };

/** The forms through which people hand something in. */
export function FormsPage(_: { skin?: UiMode }) {
  const page = useBoardPage();
  const loaded = useBoardLoad(page, "forms", () => listCrewlineForms(), { failure: "Failed to load forms" });
  useQuietRefresh(page, [loaded]);
  const [view, setView] = useState<FormsPageView | null>(null);
  // Lets save see, after its awaits, which view is open by then; view itself would still be that
  // of the render in which save began.
  const openView = useLatest(view);
  const [error, setError] = useState<string | null>(null);
  const forms = loaded.value ?? [];
  // The form as the list has it now, which can be newer than the one the builder was opened with.
  // It is undefined for a new form and for one no longer listed.
  const nowOf = (form: CrewlineForm | null) => forms.find(({ id }) => id === form?.id);
  const close = () => setView(null);
  const write = () => setView({ kind: "builder", form: null });

  // Matches by id, as the row object may have been swapped since. If the id is gone from the list,
  // nothing changes.
  const replace = (id: string, update: (form: CrewlineForm) => CrewlineForm) =>
    loaded.change((rows) => rows.map((row) => (row.id === id ? update(row) : row)));

  const save = async (form: CrewlineForm | null, input: FormSaveInput) => {
    // Compared by identity further down. Each opening sets a new object, so a builder closed and
    // opened again counts as a different one.
    const builder = openView.current;
    setError(null);
    try {
      await page.changes.run(async () => {
        if (form) {
          // Asked of the service again, because the list on the page may be behind.
          const now = (await listCrewlineForms()).find(({ id }) => id === form.id);
          // The clashes that the page's own copy already gives, which is the copy the builder
          // receives as formNow. Only a clash beyond these stops the save.
          const known = clashesIn(form, input, nowOf(form));
          if (now && [...clashesIn(form, input, now)].some((part) => !known.has(part))) {
            // Puts the newer form into the list before failing. Its clashes are then known, so
            // saving once more goes through unless yet another part has changed meanwhile.
            replace(form.id, () => now);
            throw new Error(clashText("form"));
          }
          // Sends the changed parts alone, so what others did to the rest is not overwritten.
          const saved = await updateCrewlineForm(form.id, changedParts(form, input, now));
          replace(form.id, () => saved);
        } else {
          const made = await createCrewlineForm(input);
          loaded.change((rows) => [made, ...rows]);
        }
      });
    } catch (failure) {
      // The builder was closed meanwhile, and cannot say it any more.
      if (openView.current !== builder) setError(failureText(failure, "Failed to save the form."));
      // Passed on so that the caller of onSave learns of the failure and does not take the form as
      // saved.
      throw failure;
    }
  };

  /** Shows a change at once, and takes it back when the service refuses. */
  const attempt = async (otherwise: string, change: () => Promise<unknown>, takeBack: () => void) => {
    setError(null);
    try {
      await page.changes.run(change);
    } catch (failure) {
      // The failure ends here as a message on the page, which is why callers can start an attempt
      // without awaiting it.
      takeBack();
      setError(failureText(failure, otherwise));
    }
  };
  const publish = (form: CrewlineForm) => {
    const { id, isPublished } = form;
    const send = isPublished ? unpublishCrewlineForm : publishCrewlineForm;
    // Turns the flag before the service has answered. The form it returns then replaces the row,
    // and a failure puts back the row as it was at the click.
    replace(id, (row) => ({ ...row, isPublished: !isPublished }));
    const change = async () => {
      const saved = await send(id);
      replace(id, () => saved);
    };
    void attempt("Failed to update form", change, () => replace(id, () => form));
  };
  const remove = async (form: CrewlineForm) => {
    const question = {
      title: `Delete “${form.name}”? This cannot be undone.`,
      confirmLabel: "Delete",
      variant: "destructive" as const,
    };
    if (!(await askConfirm(question))) return;
    // Remembered before the row goes, so a refused deletion returns it to its place: deleting b
    // from [a, b, c] keeps 1, and [a, c] is cut there to give [a, b, c] again.
    const place = forms.indexOf(form);
    loaded.change((rows) => rows.filter(({ id }) => id !== form.id));
    void attempt(
      "Failed to delete form",
      () => deleteCrewlineForm(form.id),
      () => loaded.change((rows) => [...rows.slice(0, place), form, ...rows.slice(place)]),
    );
  };
  const refresh = () => {
    setError(null);
    void loaded.reload();
  };

  // Limits how many cards are drawn; the tiles still count the whole list.
  const { shown, end } = useShownPart(forms.length);
  return (
    <>
      <BoardFrame
        page={page}
        icon={ClipboardList}
        title="Forms"
        next={
          <Button small icon={Plus} onClick={write}>
            New form
          </Button>
        }
        isLoading={loaded.loading}
        onRefresh={refresh}
        error={error}
      >
        <div className="scroll">
          <ListStates
            loaded={loaded}
            isEmpty={forms.length === 0}
            empty={
              <EmptyState icon={ClipboardList} action={<Button onClick={write}>Create a form</Button>}>
                No forms yet.
              </EmptyState>
            }
            bones={<Bones label="Loading forms…" />}
          >
            <StatTiles label="Forms">
              <StatTile icon={ClipboardList} value={forms.length} label="Forms" />
              <StatTile icon={Globe} value={forms.filter(({ isPublished }) => isPublished).length} label="Published" />
              <StatTile
                icon={Inbox}
                value={forms.reduce((sum, { submissionCount }) => sum + submissionCount, 0)}
                label="Submissions"
              />
            </StatTiles>
            <ul className="form-list">
              {forms.slice(0, shown).map((form) => (
                <FormCard
                  key={form.id}
                  form={form}
                  onPreview={() => setView({ kind: "runner", form })}
                  onEdit={() => setView({ kind: "builder", form })}
                  onSubmissions={() => setView({ kind: "submissions", form })}
                  onPublish={() => publish(form)}
                  onDelete={() => void remove(form)}
                />
              ))}
            </ul>
            {end}
          </ListStates>
        </div>
      </BoardFrame>
      {view?.kind === "builder" && (
        <FormBuilder
          form={view.form}
          formNow={nowOf(view.form)}
          onClose={close}
          onSave={(input) => save(view.form, input)}
        />
      )}
      {view?.kind === "runner" && (
        <FormRunner form={view.form} onClose={close} onSubmitted={() => void loaded.reload()} />
      )}
      {view?.kind === "submissions" && <FormSubmissionsView form={view.form} onClose={close} />}
    </>
  );
}
