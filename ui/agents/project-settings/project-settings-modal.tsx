/*
 * Loads a project and edits it in three tabs. Name, texts and overrides form one draft that a
 * single button saves, while the knowledge files are written one by one on their own. The outer
 * component loads and closes; the inner one is mounted once the project is there and starts its
 * draft from it or from what was kept. Saving fetches the project again, lays the user's changes
 * over it, sends the whole and takes the result as the new state to compare with.
 */
import {
  Button,
  Dialog,
  DialogError,
  dropKeptText,
  FailedState,
  Field,
  Labelled,
  requestJson,
  showToast,
  TabPanel,
  Tabs,
  TextArea,
  useKeptForm,
  useLatest,
  useLoaded,
  useWrites,
} from "@core";
import { Folder, Save } from "lucide-react";
import { type ComponentProps, useEffect, useId, useRef, useState } from "react";
import { ModelSelectField } from "../models/model-select-field";
import { KnowledgeFiles } from "./knowledge-files";
import { fetchProject, type Project, projectPath } from "./project";
import { broughtUpToDate, formOf, type ProjectForm, projectChanges } from "./project-form";
import "./project-settings.css";

export interface ProjectSettingsModalProps {
  projectId: string;
  onClose: () => void;
  /** The project was saved. */
  onUpdated: () => void;
}

/** What was changed and not saved when the program ended. */
const keptName = (projectId: string) => `project:${projectId}`;

/** A project's name, what its agent has to know and to observe, and how it works there. */
export function ProjectSettingsModal({ projectId, onClose, onUpdated }: ProjectSettingsModalProps) {
  const { value: project, error, loading, reload } = useLoaded(projectId, fetchProject);
  // Closing means giving the draft up. A dialog that is unmounted without this keeps it for the
  // next time.
  const close = () => {
    dropKeptText(keptName(projectId));
    onClose();
  };
  // Until the project has loaded, Save is disabled, so an empty form cannot overwrite what could
  // not be read. The key gives another project a fresh draft and a fresh state to compare with.
  return (
    <Dialog
      icon={Folder}
      title={project?.name || "Project Settings"}
      aside={<span className="meta">Project settings</span>}
      onClose={close}
    >
      {project ? (
        <Settings key={project.id} project={project} onClose={close} onUpdated={onUpdated} />
      ) : (
        <>
          <div className="project-tab" aria-busy={loading} tabIndex={-1} data-autofocus>
            {error && (
              <FailedState retryLabel="Try again" retrying={loading} onRetry={() => void reload()}>
                {error}
              </FailedState>
            )}
          </div>
          <Answers onClose={onClose} disabled />
        </>
      )}
    </Dialog>
  );
}

/**
 * Used with and without a loaded project, so the buttons keep their place. Whatever is passed
 * besides `onClose` goes to the Save button.
 */
const Answers = ({ onClose, ...save }: { onClose: () => void } & Omit<ComponentProps<typeof Button>, "children">) => (
  <div className="dialog-acts">
    <Button onClick={onClose}>Close</Button>
    <Button kind="primary" icon={Save} busyLabel="Saving..." {...save}>
      Save changes
    </Button>
  </div>
);

type SettingsTab = "instructions" | "files" | "settings";

const TABS: readonly { value: SettingsTab; label: string }[] = [
  { value: "instructions", label: "Instructions" },
  { value: "files", label: "Knowledge Files" },
  { value: "settings", label: "Settings" },
];

interface SettingsProps extends Omit<ProjectSettingsModalProps, "projectId"> {
  project: Project;
}

/**
 * Reads `project` for its first state; a later value with the same id does not reach the fields.
 */
function Settings({ project, onClose, onUpdated }: SettingsProps) {
  const id = useId();
  const [tab, setTab] = useState<SettingsTab>("instructions");
  // A kept draft goes before the project's own values.
  const [form, change] = useKeptForm(keptName(project.id), () => formOf(project));
  // The project as last known from the server, to tell which fields the user has changed. With a
  // kept draft it differs from the form from the start: "Be brief and kind" against "Be brief"
  // counts as a change to the instructions.
  const [saved, setSaved] = useState(() => formOf(project));
  // `save` closes over the form as it was at the click; this gives the form as it is when the
  // request ends.
  const latest = useLatest(form);
  // Held here because the files tab is unmounted when another is chosen, and would come back with
  // the list as first loaded.
  const [files, setFiles] = useState(project.files);
  const { error, running, write } = useWrites();
  const fields = useRef<HTMLDivElement>(null);
  // The dialog opened before there was a field to begin with.
  useEffect(() => fields.current?.querySelector("input")?.focus(), []);
  // The first function does the requests and the second runs after they have succeeded. If the
  // fetch or the PUT fails, draft and `saved` stay as they are and the next try compares with the
  // same state.
  const save = () =>
    void write(
      "save",
      async () => {
        // All of it is sent, and may have been changed elsewhere meanwhile.
        const now = formOf(await fetchProject(project.id));
        // Fields that differ from `saved` win, the others come from `now`. With "Frost" changed to
        // "Frost alarms" here and the instructions changed to "Be kind" elsewhere, both are sent.
        const next = broughtUpToDate(form, saved, now);
        await requestJson(projectPath(project.id), { method: "PUT", json: projectChanges(next) });
        return next;
      },
      (next) => {
        // Without this a field once saved would go on counting as changed, and the next save would
        // overwrite what others have written there since.
        setSaved(next);
        // Somebody may have written on while it was saved.
        const isAll = latest.current === form;
        // The same merge again, now against the form that was sent. A name typed on during the
        // save stays, while fields left alone take the saved values, including those that came
        // from elsewhere.
        change(broughtUpToDate(latest.current, form, next));
        // If something was typed during the save, the kept draft is still needed for it.
        if (isAll) dropKeptText(keptName(project.id));
        showToast("Changes saved.");
        onUpdated();
      },
    );
  // Only the chosen tab is mounted, so whatever has to outlast a switch lives in this component or
  // in the kept texts.
  return (
    <>
      <Tabs id={id} label="Project settings" tabs={TABS} value={tab} onChange={setTab} />
      <TabPanel ref={fields} id={id} value={tab} className="project-tab scroll">
        {tab === "instructions" && <InstructionFields form={form} change={change} />}
        {tab === "files" && <KnowledgeFiles projectId={project.id} files={files} setFiles={setFiles} />}
        {tab === "settings" && <OverrideFields form={form} change={change} />}
      </TabPanel>
      <DialogError>{error}</DialogError>
      <Answers onClose={onClose} busy={running("save")} onClick={save} />
    </>
  );
}

interface FieldsProps {
  form: ProjectForm;
  /**
   * Takes just the fields that change; the rest of the form stays.
   */
  change: (changes: Partial<ProjectForm>) => void;
}

const InstructionFields = ({ form, change }: FieldsProps) => (
  <div className="dialog-fields">
    <Labelled label="Project Name">
      <Field value={form.name} onChange={({ currentTarget }) => change({ name: currentTarget.value })} />
    </Labelled>
    <Labelled label="Description">
      <Field
        value={form.description}
        placeholder="Short description..."
        onChange={({ currentTarget }) => change({ description: currentTarget.value })}
      />
    </Labelled>
    <Labelled
      label="Project Grounding (applied to every conversation in this project)"
      note="Owner-authored directives the agent follows on every run in this project — interactive chats and autonomous runs (scheduled tasks, flows, delegations) alike."
    >
      <TextArea
        mono
        rows={8}
        value={form.instructions}
        placeholder="e.g. You are supporting project XYZ. Always respond accurately based on the knowledge files..."
        onChange={({ currentTarget }) => change({ instructions: currentTarget.value })}
      />
    </Labelled>
  </div>
);

/**
 * The numbers stay strings here, so that a blank, which means no override, differs from "0", which
 * is sent as 0. The temperature check measures the distance from 1: 2 gives 1 and passes, 5 gives
 * 4 and is told, and a blank counts as 0, gives 1 and passes.
 */
const OverrideFields = ({ form, change }: FieldsProps) => (
  <div className="dialog-fields">
    <p className="meta">Override agent settings for this project. Leave blank to use agent defaults.</p>
    <Labelled label="Model role override">
      <ModelSelectField value={form.model} emptyLabel="Default (from agent)" onChange={(model) => change({ model })} />
    </Labelled>
    <Labelled
      label="Temperature"
      error={Math.abs(Number(form.temperature) - 1) > 1 ? "The temperature goes from 0 to 2." : null}
    >
      <Field
        type="number"
        step={0.1}
        min={0}
        max={2}
        placeholder="1.0"
        value={form.temperature}
        onChange={({ currentTarget }) => change({ temperature: currentTarget.value })}
      />
    </Labelled>
    <Labelled label="Max tokens">
      <Field
        type="number"
        step={1024}
        min={256}
        max={128_000}
        placeholder="8192"
        value={form.maxTokens}
        onChange={({ currentTarget }) => change({ maxTokens: currentTarget.value })}
      />
    </Labelled>
  </div>
);
