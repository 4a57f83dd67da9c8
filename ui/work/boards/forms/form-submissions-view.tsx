/*
 * Shows the submissions of one form as a table and exports them as CSV. The columns are built from
 * the form, so each question gets one, and the rows come from a load by the form's id. Table and
 * export share the same loaded rows, and saving the file asks the service for nothing.
 */
import { Button, beginningOf, EmptyState, LOCAL_DATE_TIME, Table, type TableColumn, timeText, useLoaded } from "@core";
import { Download, Inbox } from "lucide-react";
import { saveText } from "../../../agents";
import { type CrewlineForm, type CrewlineSubmission, listCrewlineFormSubmissions } from "../../../crewline";
import { formatAnswerCell } from "./form-answers";
import { FormWindow } from "./form-window";
import { formFileSlug, submissionsCsv } from "./submissions-csv";

/**
 * The task column appears only for forms that create tasks; the questions follow in the order of
 * fields. They carry their id besides the title, because two questions may have the same label.
 */
const columnsOf = ({ createsTask, fields }: CrewlineForm): TableColumn<CrewlineSubmission>[] => [
  {
    title: "Submitted At",
    className: "form-time",
    cell: ({ submittedAt }) => timeText(LOCAL_DATE_TIME, submittedAt, "—"),
  },
  { title: "By", kind: "name", cell: ({ submittedBy }) => <span className="cut">{submittedBy ?? "Anonymous"}</span> },
  ...(createsTask ? [{ title: "Task", cell: TaskCell }] : []),
  ...fields.map(({ id, label }) => ({
    title: label,
    id,
    cell: ({ data }: CrewlineSubmission) => {
      // The cell shows just the beginning of the text, so the full text goes into the title.
      const text = formatAnswerCell(data[id]);
      return (
        <span className="form-answer cut" title={text}>
          {beginningOf(text)}
        </span>
      );
    },
  })),
];

/**
 * Stands below columnsOf, which works because columnsOf reads it only when called, after the
 * module has run.
 */
const TaskCell = ({ taskId }: CrewlineSubmission) => (
  <span className="form-answer mono cut" title={taskId}>
    {taskId ?? "—"}
  </span>
);

/** What people have handed in through a form. */
export function FormSubmissionsView({ form, onClose }: { form: CrewlineForm; onClose: () => void }) {
  const loaded = useLoaded(form.id, listCrewlineFormSubmissions, { failure: "Failed to load submissions" });
  // Empty while loading or after a failed first load, which also hides the export button.
  const submissions = loaded.value ?? [];
  const columns = columnsOf(form);
  // The name is made fit for a file first: "Ärger, oh!" is saved as rger-oh-submissions.csv.
  const save = () =>
    saveText(`${formFileSlug(form.name)}-submissions.csv`, submissionsCsv(form, submissions), "text/csv");
  return (
    <FormWindow
      icon={Inbox}
      title={`${form.name} · submissions`}
      label={`${form.name} submissions`}
      aside={
        submissions.length > 0 && (
          <Button small icon={Download} onClick={save}>
            Export CSV
          </Button>
        )
      }
      onClose={onClose}
    >
      <div className="scroll form-body">
        <div className="form-table" style={{ "--columns": columns.length }}>
          <Table
            label="Submissions"
            columns={columns}
            rows={submissions}
            keyOf={({ id }) => id}
            loaded={loaded}
            empty={<EmptyState icon={Inbox}>No submissions yet.</EmptyState>}
          />
        </div>
      </div>
    </FormWindow>
  );
}
